import { sharpnessFor, withPage } from './page'

/**
 * A picture of what stands on the page, as it stands there: fonts, theme, pictures and charts. Margins that reach out
 * of the element need its `flow-root`.
 */

export interface CaptureOptions {
  /** Behind whatever is transparent */
  backgroundColor?: string
  type?: 'image/png' | 'image/jpeg'
  /** 0 to 1, of a JPEG */
  quality?: number
}

/** What was loaded for the page may not be read by its scripts; asked for anew, it may. */
async function pictureFromElsewhere(address: string): Promise<string | false> {
  if (new URL(address, location.href).origin === location.origin) return false
  const answer = await fetch(address, { cache: 'reload' }).catch(() => null)
  if (!answer?.ok) return false
  const { dataUrlOf } = await import('./hand-over')
  return dataUrlOf(await answer.blob())
}

/** Browsers name the display of a text that ends after so many lines as another one, which has no such end. */
function keepLineEnds(copy: Node) {
  if (!(copy instanceof HTMLElement)) return
  const { webkitLineClamp: lines } = copy.style
  if (lines && lines !== 'none') copy.style.display = '-webkit-box'
}

/** In its own size, however small it is shown */
const UNSCALED = { transform: 'none', margin: '0' }

export async function capture(
  element: HTMLElement,
  { backgroundColor = '#ffffff', type = 'image/png', quality = 0.92 }: CaptureOptions = {},
): Promise<Blob> {
  const [{ createContext, domToCanvas }] = await Promise.all([
    import('modern-screenshot'),
    // Without them it is still a picture.
    document.fonts?.ready.catch(() => {}),
  ])
  const size = { width: element.offsetWidth, height: element.offsetHeight }
  const context = await createContext(element, {
    ...size,
    scale: sharpnessFor(size),
    style: UNSCALED,
    fetchFn: pictureFromElsewhere,
    onCloneEachNode: keepLineEnds,
  })
  const canvas = await withPage('<!doctype html>', 0, ({ ownerDocument }) => {
    // What every element looks like by itself is left out of the copy. Firefox tells it only in a page that has loaded.
    context.sandbox = ownerDocument.defaultView!.frameElement as HTMLIFrameElement
    return domToCanvas(context)
  })
  const pen = canvas.getContext('2d')!
  pen.globalCompositeOperation = 'destination-over'
  pen.fillStyle = backgroundColor
  pen.fillRect(0, 0, canvas.width, canvas.height)
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality))
  // Phones have room for few of them.
  canvas.width = 0
  if (!picture?.size) throw new Error('card-empty')
  return picture
}
