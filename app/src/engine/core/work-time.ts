// A limit for the time that some work may take. The clock goes on while the computer sleeps, and is set now and then:
// what was under way meanwhile hasn't worked for hours.

/** Measures work from when it is made, by looks at the clock. */
export class WorkTime {
  private readonly most: number
  private looked = Date.now()
  private spent = 0

  /** For work that may take so many milliseconds. */
  constructor(most: number) {
    this.most = most
  }

  /** Looks at the clock: whether the time is over. At most half of it counts between two looks. */
  isOver(): boolean {
    const now = Date.now()
    this.spent += Math.min(Math.max(0, now - this.looked), this.most / 2)
    this.looked = now
    return this.spent >= this.most
  }
}
