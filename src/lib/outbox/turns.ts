const last = new Map<string, Promise<unknown>>()

/**
 * Runs tasks with the same name one after the other, in all tabs of this browser. Without `navigator.locks`, other tabs
 * don't wait.
 */
export function withNamedLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  // Missing in old web views and on plain HTTP.
  if (navigator.locks) return navigator.locks.request(`klvr.${name}`, work) as Promise<T>
  const turn = (last.get(name) ?? Promise.resolve()).then(work, work)
  last.set(name, turn)
  return turn
}
