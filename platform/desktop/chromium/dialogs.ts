import type { BaseWindow, Dialog, MessageBoxOptions } from "../shell";
import { pickPath } from "./panels/file-picker";
import { askInMessageBox } from "./panels/message-box";

export const dialogs: Dialog = {
  async showMessageBox(first: BaseWindow | MessageBoxOptions, options?: MessageBoxOptions) {
    const response = options
      ? await askInMessageBox(options, first as BaseWindow)
      : await askInMessageBox(first as MessageBoxOptions);
    return { response };
  },

  async showOpenDialog(parent, { properties = [], ...options }) {
    const picks = properties.includes("openDirectory") ? "folder" : "file";
    const mayCreateFolder = properties.includes("createDirectory");
    const path = await pickPath({ ...options, picks, mayCreateFolder }, parent);
    return { canceled: path === undefined, filePaths: path === undefined ? [] : [path] };
  },

  async showSaveDialog(parent, { properties = [], ...options }) {
    const mayCreateFolder = properties.includes("createDirectory");
    const path = await pickPath({ ...options, picks: "new-file", mayCreateFolder }, parent);
    return { canceled: path === undefined, filePath: path ?? "" };
  },
};
