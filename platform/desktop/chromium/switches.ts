/** The command-line switches that the shell itself takes, as Electron does. */
export const switches = {
  userDataDir: switchValue("--user-data-dir"),
  remoteDebuggingPort: switchValue("--remote-debugging-port"),
  headless: process.argv.includes("--headless") || !hasDisplay(),
};

/** What the host adds to the browser's command line, before the browser starts. */
export const appendedSwitches: string[] = [];

/** Without a display or a debugging client, nobody could ever answer a dialog. */
export const isUnattended = switches.headless && switches.remoteDebuggingPort === undefined;

function switchValue(name: string) {
  return process.argv.find((argument) => argument.startsWith(`${name}=`))?.slice(name.length + 1);
}

function hasDisplay() {
  return (
    process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
  );
}
