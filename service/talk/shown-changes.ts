/** Detects whether the session, sign-up or run that a message shows has changed since the last check. */
export function changeDetector() {
  const lastShown = new WeakMap<object, string>()
  /** `first` is what the message showed when it was sent, if that may have changed before the first check. */
  return (message: object, shown: unknown, first = shown): boolean => {
    const now = JSON.stringify(shown)
    const isOther = now !== (lastShown.get(message) ?? JSON.stringify(first))
    lastShown.set(message, now)
    return isOther
  }
}
