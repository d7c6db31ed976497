/** The key belongs to a word that is being put together. Safari tells so of its last one only by the code. */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229
