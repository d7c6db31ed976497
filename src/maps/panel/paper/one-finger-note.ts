/**
 * Fades in a fixed hint and hides it 1.5 seconds after the latest call, as each call cancels the
 * timer of the one before.
 */
const SHOWN_MS = 1500

/** Says over the map that it takes two fingers. */
export function createOneFingerNote(element: HTMLElement) {
  const note = document.createElement('p')
  note.className =
    'pointer-events-none absolute inset-0 m-auto h-fit w-fit rounded-full bg-foreground/85 px-4 py-2 text-sm text-background opacity-0 transition-opacity duration-200'
  note.textContent = '用两根手指移动地图'
  element.append(note)
  let end: ReturnType<typeof setTimeout> | undefined
  return () => {
    clearTimeout(end)
    note.style.opacity = '1'
    end = setTimeout(() => {
      note.style.opacity = ''
    }, SHOWN_MS)
  }
}
