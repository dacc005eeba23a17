import { boolean, integer, pgTable, text } from "drizzle-orm/pg-core";
import type { AppThemeId } from "../../../shared/app-theme";
import type { CloudGenerationProvider } from "../../../shared/cloud-generation";
import type { NotificationLevel } from "../../../shared/notifications";
import { createdAt, flag, id, time } from "./columns";

/** One row, id 1, which is always there. Each service updates its own columns. */
export const appPreferences = pgTable("app_preferences", {
  id: integer("id").primaryKey(),
  /** The table checks its form only: what is read may name a theme that this version doesn't know. */
  theme: text("theme").$type<AppThemeId>().notNull().default("tolmira"),
  onboardingCompletedAt: time("onboarding_completed_at"),
  mcpEnabled: flag("mcp_enabled"),
  mcpAllowCloud: flag("mcp_allow_cloud"),
  notificationsEnabled: flag("notifications_enabled"),
  defaultCloudGenerationProvider: text(
    "default_cloud_generation_provider",
  ).$type<CloudGenerationProvider>(),
  analyticsEnabled: boolean("analytics_enabled").notNull().default(true),
});

/** A trigger announces each new row's id on the channel "tolmira_notification", at commit. */
export const notifications = pgTable("notifications", {
  id: id().defaultRandom(),
  level: text("level").$type<NotificationLevel>().notNull(),
  title: text("title").notNull(),
  message: text("message").notNull(),
  createdAt: createdAt(),
});
