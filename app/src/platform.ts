/**
 * The one seam between the client and what it runs on: the desktop's main process, or a browser.
 * Code that needs the system asks here for the deed, not for the build that it runs in.
 */
export {
  getPlatform,
  hasMacKeys,
  isBrowser,
  isLinux,
  isMac,
  isWindows,
  type PlatformName,
} from './platform/current-platform';
export { appBridge } from './platform/app-bridge';
export { resolveAssetURL } from './platform/asset-urls';
export { clipboardBridge } from './platform/clipboard-bridge';
export { browserMessageBoxSync, dialogBridge } from './platform/dialog-bridge';
export { addFileToDrag, prepareFileForDrag } from './platform/dragged-file';
export { filesBridge } from './platform/files-bridge';
export { fetchFromAnywhere } from './platform/http-client';
export { ipcBridge } from './platform/ipc';
export { listenForAssistants, mcpBridge, type AssistantProgram } from './platform/mcp-listener';
export { mxRecordsForDomain } from './platform/mx-records';
export { menuBridge } from './platform/menu-bridge';
export { drawnInWindow, zoomOfPage } from './platform/page-zoom';
export { screenBridge } from './platform/screen-bridge';
export { shellBridge } from './platform/shell-bridge';
export { systemLanguage } from './platform/system-language';
export { webFrameBridge } from './platform/web-frame-bridge';
export { windowBridge } from './platform/window-bridge';
