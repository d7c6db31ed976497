/** The key belongs to a word that is being put together. Safari tells so of its last one only by the code. */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229

/** Escape that gives up such a word closes nothing: no dialog, field or panel hears of it. */
export function keepEscapeForInputMethod() {
  const keep = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && isForInputMethod(event)) event.stopImmediatePropagation()
  }
  addEventListener('keydown', keep, { capture: true })
}
