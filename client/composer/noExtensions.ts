// What the client's build puts in the place of the editor's extension system, and of its writer of tables. The editor's
// plain functions ask whether it has a certain extension, and are told that it has none.
export const getPeerDependencyFromEditor = (): undefined => undefined;
export const $getPeerDependency = (): undefined => undefined;

/** A plain function wraps its own defaults in these, and only ever reads them. */
export const signal = <Value>(value: Value) => ({ value, peek: () => value });

export const effect = missing;
export const batch = missing;
export const computed = missing;
export const namedSignals = missing;
export const $getExtensionOutput = missing;
export const $getExtensionDependency = missing;
export const markdownTable = missing;

function missing(): never {
  throw new Error("The composer is built without extensions and tables");
}
