import { contextBridge, ipcRenderer } from "#desktop/bridge";

contextBridge.exposeInMainWorld("electronAPI", {
  getApiSession: async () => ({ baseUrl: location.origin, authToken: "" }),
  run: (...args: unknown[]) => ipcRenderer.invoke("run", ...args),
});
