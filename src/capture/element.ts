import { pixelRatioFor, withHiddenPage } from './page'

/**
 * Makes a picture of an element as it looks on the page, with its fonts, theme, pictures and charts. Give the element
 * `flow-root` if its children's margins reach beyond it.
 */

export interface CaptureOptions {
  /** Shown where the element is transparent */
  backgroundColor?: string
  type?: 'image/png' | 'image/jpeg'
  /** JPEG only, from 0 to 1 */
  quality?: number
}

/** A cached picture from another origin may lack the CORS headers that scripts need, so it is loaded again. */
async function pictureFromElsewhere(address: string): Promise<string | false> {
  if (new URL(address, location.href).origin === location.origin) return false
  const answer = await fetch(address, { cache: 'reload' }).catch(() => null)
  if (!answer?.ok) return false
  const { dataUrlOf } = await import('./hand-over')
  return dataUrlOf(await answer.blob())
}

/** `getComputedStyle` reports another `display` for clamped text, with which the copy would show all its lines. */
function keepLineEnds(copy: Node) {
  if (!(copy instanceof HTMLElement)) return
  const { webkitLineClamp: lines } = copy.style
  if (lines && lines !== 'none') copy.style.display = '-webkit-box'
}

/** The element may be shown scaled down, but its picture isn't. */
const UNSCALED = { transform: 'none', margin: '0' }

export async function capture(
  element: HTMLElement,
  { backgroundColor = '#ffffff', type = 'image/png', quality = 0.92 }: CaptureOptions = {},
): Promise<Blob> {
  const [{ createContext, domToCanvas }] = await Promise.all([
    import('modern-screenshot'),
    // Without the fonts there is still a picture.
    document.fonts?.ready.catch(() => {}),
  ])
  const size = { width: element.offsetWidth, height: element.offsetHeight }
  const context = await createContext(element, {
    ...size,
    scale: pixelRatioFor(size),
    style: UNSCALED,
    fetchFn: pictureFromElsewhere,
    onCloneEachNode: keepLineEnds,
  })
  const canvas = await withHiddenPage('<!doctype html>', 0, ({ ownerDocument }) => {
    // The copy leaves out default styles, which Firefox reports only in a page that has loaded.
    context.sandbox = ownerDocument.defaultView!.frameElement as HTMLIFrameElement
    return domToCanvas(context)
  })
  const pen = canvas.getContext('2d')!
  pen.globalCompositeOperation = 'destination-over'
  pen.fillStyle = backgroundColor
  pen.fillRect(0, 0, canvas.width, canvas.height)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  // Phones have little memory for canvases; this frees it at once.
  canvas.width = 0
  if (!picture?.size) throw new Error('card-empty')
  return picture
}
