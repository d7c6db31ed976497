/** What a message shows may change elsewhere. Each talk remembers what it told when somebody last looked. */
export function changeDetector() {
  const lastTold = new WeakMap<object, string>()
  /** `first` is what the message told when it was sent, if it may have changed before anybody looked. */
  return (message: object, told: unknown, first = told): boolean => {
    const now = JSON.stringify(told)
    const isOther = now !== (lastTold.get(message) ?? JSON.stringify(first))
    lastTold.set(message, now)
    return isOther
  }
}
