// Reports to the main process as soon as this module runs.
window.desktopBridge.reportAppReady()
