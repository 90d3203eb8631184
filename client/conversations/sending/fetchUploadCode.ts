/** For whoever is about to make a file: if the network goes meanwhile, it can still be kept, and sent later. */
export function fetchUploadCode(): void {
  const code = [
    import("../drafts/attachmentRecords.ts"),
    import("./uploadMessage.ts"),
    import("../../core/media/uploadFiles.ts"),
  ];
  // Who uses it asks again, and tells the user.
  void Promise.allSettled(code);
}
