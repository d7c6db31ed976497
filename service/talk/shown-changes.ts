/** Finds out whether what a message shows has changed elsewhere since somebody last looked. */
export function changeDetector() {
  const lastShown = new WeakMap<object, string>()
  /** `first` is what the message showed when it was sent, if that may have changed before anybody looked. */
  return (message: object, shown: unknown, first = shown): boolean => {
    const now = JSON.stringify(shown)
    const isOther = now !== (lastShown.get(message) ?? JSON.stringify(first))
    lastShown.set(message, now)
    return isOther
  }
}
