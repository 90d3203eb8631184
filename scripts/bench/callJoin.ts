import { type Callee, openBareCallee, openMessengerCallee, waitForBothPictures } from "./calling.ts";
import { type Figure, type Sampler, type Stage, takeTurns } from "./measurement.ts";

/** From "answer" to the first frame of the other side, beside a bare page with the same library and server. */
export async function measureCallJoin(stage: Stage): Promise<Figure> {
  await using messenger = await openMessengerCallee(stage);
  await using bare = await openBareCallee(stage);
  return await takeTurns({ value: joining(messenger), floor: joining(bare) }, { warmUp: 1, counted: 9 });
}

function joining(callee: Callee): Sampler {
  return async () => {
    const ms = await callee.answer();
    await waitForBothPictures(callee.page);
    await callee.hangUp();
    return ms;
  };
}
