/*
 * Adds a notification preference, on by default, and a trigger that sends each new notification's
 * id on a channel. PostgreSQL delivers it only when the inserting transaction commits, so a
 * rollback sends nothing.
 */
import type { Migration } from "./migration";

export const nativeNotifications: Migration = {
  id: "018_native_notifications",
  description: "Native notification preference and committed notification delivery",
  sql: `
ALTER TABLE app_preferences ADD COLUMN notifications_enabled BOOLEAN NOT NULL DEFAULT true;

CREATE FUNCTION notify_application_notification() RETURNS trigger LANGUAGE plpgsql AS $$
BEGIN
  PERFORM pg_notify('tolmira_notification', NEW.id::TEXT);
  RETURN NEW;
END $$;

CREATE TRIGGER application_notification_created AFTER INSERT ON notifications
  FOR EACH ROW EXECUTE FUNCTION notify_application_notification();
`,
};
