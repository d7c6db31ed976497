const SHOWN_MS = 1500

/** Returns a function that briefly shows a text over the map, such as how to move it. */
export function createGestureNote(element: HTMLElement) {
  const note = document.createElement('p')
  note.className =
    'pointer-events-none absolute inset-0 m-auto h-fit w-fit rounded-full bg-foreground/85 px-4 py-2 text-sm text-background opacity-0 transition-opacity duration-200'
  element.append(note)
  let end: ReturnType<typeof setTimeout> | undefined
  return (text: string) => {
    clearTimeout(end)
    note.textContent = text
    note.style.opacity = '1'
    end = setTimeout(() => {
      note.style.opacity = ''
    }, SHOWN_MS)
  }
}
