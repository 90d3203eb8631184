/** Nobody waits for a scheduled task. Telling the user of a failure is its own business; the schedule goes on. */
export async function runScheduled(task: () => unknown): Promise<void> {
  try {
    await task();
  } catch (error) {
    console.debug("[scheduler] task failed", error);
  }
}
