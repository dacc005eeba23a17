import { Router } from "express";
import { app, shell } from "#desktop";
import {
  isNotificationLevel,
  type NewNotification,
  NOTIFICATION_MESSAGE_MAX_LENGTH,
  NOTIFICATION_TITLE_MAX_LENGTH,
} from "../../shared/notifications";
import { trackedAsyncHandler } from "../frame/api-activity";
import { applicationId } from "../frame/application-identity";
import { ServiceError } from "../frame/service-error";
import {
  clearNotifications,
  createNotification,
  listNotifications,
} from "../services/notifications";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";

const SYSTEM_SETTINGS_URL = "x-apple.systempreferences:com.apple.Notifications-Settings.extension";

export const notificationsRouter = Router();

notificationsRouter.get(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json({ notifications: await listNotifications() });
  }),
);

notificationsRouter.delete(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json({ cleared: await clearNotifications() });
  }),
);

notificationsRouter.post(
  "/",
  trackedAsyncHandler(async (request, response) => {
    response.status(201).json(await createNotification(parseNotification(request.body)));
  }),
);

notificationsRouter.post(
  "/settings",
  trackedAsyncHandler(async (_request, response) => {
    const id = encodeURIComponent(applicationId(app.isPackaged));
    await shell.openExternal(`${SYSTEM_SETTINGS_URL}?id=${id}`);
    response.json({ opened: true });
  }),
);

notificationsRouter.use(answerServiceError);

function parseNotification(body: unknown): NewNotification {
  const { level, title, message } = requestObjectBody(body);
  if (!isNotificationLevel(level)) {
    throw new ServiceError(400, "level must be info, warning, or error");
  }
  return {
    level,
    title: parseText("title", title, NOTIFICATION_TITLE_MAX_LENGTH),
    message: parseText("message", message, NOTIFICATION_MESSAGE_MAX_LENGTH),
  };
}

function parseText(field: string, value: unknown, maxLength: number) {
  const text = typeof value === "string" ? value.trim() : "";
  if (text === "") throw new ServiceError(400, `${field} must be a non-empty string`);
  if (text.includes("\0")) throw new ServiceError(400, `${field} must not contain U+0000`);
  if (text.length > maxLength) {
    throw new ServiceError(400, `${field} must be at most ${maxLength} characters`);
  }
  return text;
}
