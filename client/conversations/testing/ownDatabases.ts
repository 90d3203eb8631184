import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { beforeEach } from "vitest";

// Each test is a device of its own.
beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
});
