import { isOneOf } from "./guards";

const NOTIFICATION_LEVELS = ["info", "warning", "error"] as const;
export type NotificationLevel = (typeof NOTIFICATION_LEVELS)[number];

/** Both limits count UTF-16 code units of the trimmed text. */
export const NOTIFICATION_TITLE_MAX_LENGTH = 120;
export const NOTIFICATION_MESSAGE_MAX_LENGTH = 2000;

export interface NewNotification {
  level: NotificationLevel;
  title: string;
  message: string;
}

export interface AppNotification extends NewNotification {
  id: string;
  /** ISO 8601, in UTC. */
  createdAt: string;
}

export function isNotificationLevel(value: unknown): value is NotificationLevel {
  return isOneOf(value, NOTIFICATION_LEVELS);
}
