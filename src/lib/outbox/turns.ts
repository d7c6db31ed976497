/** One after the other, in all tabs of this browser; where they can't agree, at least in this one. */
const last = new Map<string, Promise<unknown>>()

export function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  // Pages without a secure address have none.
  if (navigator.locks) return navigator.locks.request(`klvr.${name}`, work) as Promise<T>
  const turn = (last.get(name) ?? Promise.resolve()).then(work, work)
  last.set(name, turn)
  return turn
}
