// Run by the real shell: ends with 0 where it can keep a session, as the host's session store judges that.
const { app, safeStorage } = require("electron");

void app.whenReady().then(() => {
  const isProtected = safeStorage.isEncryptionAvailable() && safeStorage.getSelectedStorageBackend() !== "basic_text";
  app.exit(isProtected ? 0 : 1);
});
