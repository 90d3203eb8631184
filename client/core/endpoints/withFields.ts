/** An answer that lacks one of these fields counts as a failure, of which its caller tells the user anyway. */
export function withFields<Reply>(...names: (keyof Reply & string)[]) {
  return (reply: Reply): Reply => {
    const missing = names.find((name) => (reply[name] ?? undefined) === undefined);
    if (missing) throw new Error(`The answer has no ${missing}`);
    return reply;
  };
}
