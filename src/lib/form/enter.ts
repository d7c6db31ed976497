/**
 * For forms that send something to other people at once: Enter in a text field, or 完成 on a phone's keyboard, only
 * leaves the field. Otherwise it would send a half-written form. Put it on the form, as `@keydown.enter`.
 */
export function leaveField(event: KeyboardEvent) {
  const { target, defaultPrevented } = event
  if (defaultPrevented || !(target instanceof HTMLInputElement)) return
  event.preventDefault()
  target.blur()
}
