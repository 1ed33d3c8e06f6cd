/** A queue that gives back the item with the smallest score. */
export class MinHeap<Item> {
  /**
   * Both arrays form one binary heap and change together: the children of index i are at 2i + 1
   * and 2i + 2, and no parent has a larger score than its children.
   */
  private readonly items: Item[] = [];
  private readonly scores: number[] = [];

  get size(): number {
    return this.items.length;
  }

  push(item: Item, score: number): void {
    let index = this.items.length;
    while (index > 0) {
      const parent = (index - 1) >> 1;
      if (this.scoreAt(parent) <= score) break;
      this.move(parent, index);
      index = parent;
    }
    this.items[index] = item;
    this.scores[index] = score;
  }

  pop(): Item | undefined {
    const [first] = this.items;
    const item = this.items.pop();
    const score = this.scores.pop();
    if (item === undefined || score === undefined || this.items.length === 0) return first;
    // The last entry sinks from the root. With scores 1, 3, 2, 5 the 5 is taken off, 2 moves up,
    // and 2, 3, 5 remain.
    let index = 0;
    for (;;) {
      const left = 2 * index + 1;
      const child = this.scoreAt(left + 1) < this.scoreAt(left) ? left + 1 : left;
      if (this.scoreAt(child) >= score) break;
      this.move(child, index);
      index = child;
    }
    this.items[index] = item;
    this.scores[index] = score;
    return first;
  }

  /**
   * Infinity past the end means that a missing child is never moved up.
   */
  private scoreAt(index: number): number {
    return this.scores[index] ?? Number.POSITIVE_INFINITY;
  }
  private move(from: number, to: number): void {
    this.items[to] = this.items[from] as Item;
    this.scores[to] = this.scoreAt(from);
  }
}
