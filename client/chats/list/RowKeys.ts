/**
 * React brings a row to the front by moving every row that it has passed, and the browser lays each of those out
 * anew. So a row that overtakes others gets a new key: it alone is drawn again, and the rest stay where they are.
 */
export class RowKeys {
  #keys = new Map<string, number>();
  #lastKey = 0;

  /** The keys of the rows that are drawn now, by chat id. The focused row keeps its element whatever it does. */
  follow(ids: readonly string[], focusedId: string | undefined): ReadonlyMap<string, number> {
    const formerPlaces = new Map([...this.#keys.keys()].map((id, place) => [id, place]));
    let highestBelow = Infinity;
    for (const id of ids.toReversed()) {
      const place = formerPlaces.get(id) ?? highestBelow;
      if (place <= highestBelow) highestBelow = place;
      else if (id !== focusedId) this.#keys.delete(id);
    }
    this.#keys = new Map(ids.map((id) => [id, this.#keys.get(id) ?? ++this.#lastKey]));
    return this.#keys;
  }
}
