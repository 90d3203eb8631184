/** Sending the same again cannot help. Its message tells the user what to do instead. */
export class UnsendableError extends Error {}
