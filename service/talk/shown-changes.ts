/** What a message shows may change elsewhere. Each talk remembers what it told when somebody last looked. */
export function changeDetector() {
  const lastTold = new WeakMap<object, string>()
  return (message: object, told: unknown): boolean => {
    const now = JSON.stringify(told)
    const isOther = now !== (lastTold.get(message) ?? now)
    lastTold.set(message, now)
    return isOther
  }
}
