/**
 * Whether the input method has used the key, for example to complete a word: the browser then reports the code 229.
 * `isComposing` doesn't tell. On Android it is true for Enter after a Latin word, which is meant for the page, because
 * such a word is composed until a space follows. In Safari it is false for the Enter that completes a Chinese word.
 */
export const isForInputMethod = ({ keyCode }: KeyboardEvent) => keyCode === 229

/**
 * Escape can cancel a composed word, and Enter completes it. Nothing else on the page may see the key then: a dialog
 * would close, and a field would save half a name.
 */
export function keepKeysForInputMethod() {
  const keep = (event: KeyboardEvent) => {
    if (!['Escape', 'Enter'].includes(event.key)) return
    if (isForInputMethod(event)) event.stopImmediatePropagation()
    // `v-model` waits for the end of the word, and what Enter saves or sends would lack it.
    else if (event.isComposing) event.target?.dispatchEvent(new Event('compositionend'))
  }
  addEventListener('keydown', keep, { capture: true })
}
