export const USUAL_NOW = '2027-01-14T08:30+08:00'
/** When tests begin, whatever the machine's date. By default it is a Thursday morning. */
export const NOW = Date.parse(process.env.NOW ?? USUAL_NOW)

/**
 * Moves the clock of the process or page in which it is called. It is also sent there as text, so it uses nothing from
 * this module.
 */
export function moveDate(ahead: number) {
  const Unmoved = Date
  globalThis.Date = class Moved extends Unmoved {
    constructor(...given: [string]) {
      // Not `Date.now`, which `vi.setSystemTime` replaces by one that calls this constructor.
      super(...((given.length ? given : [Moved.now()]) as [string]))
    }
    // A method, because `page.clock` doesn't replace a field.
    static override now() {
      return Unmoved.now() + ahead
    }
  } as DateConstructor
}
