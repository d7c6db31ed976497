export const IMAGE_UPLOAD_TARGET_BYTES = 1024 * 1024
/** The service refuses larger pictures. */
export const IMAGE_UPLOAD_MAX_BYTES = 30 * 1024 * 1024

const LONGEST_SIDE = 2048
const SHORTEST_SIDE = 320
const SIDE_STEP = 0.75
const QUALITIES = [0.85, 0.72, 0.6]

const isUntyped = (file: File) => !file.type || file.type === 'application/octet-stream'

/** Phones often give pictures no type. Then the extension decides; a file without one is taken for a picture. */
export function isImageFile(file: File): boolean {
  if (!isUntyped(file)) return /^image\//i.test(file.type)
  const ending = /\.([a-z\d]{1,5})$/i.exec(file.name)?.[1]
  return !ending || /^(jpe?g|png|gif|webp|hei[cf]|avif|bmp)$/i.test(ending)
}

export const isVideoFile = (file: File): boolean =>
  isUntyped(file) ? /\.(mp4|m4v|mov|webm)$/i.test(file.name) : /^video\//i.test(file.type)

const isJpeg = (file: File) =>
  file.type.toLowerCase() === 'image/jpeg' || (isUntyped(file) && /\.jpe?g$/i.test(file.name))

let webpWorks: boolean | undefined
function canEncodeWebp(): boolean {
  const probe = document.createElement('canvas')
  probe.width = probe.height = 1
  return (webpWorks ??= probe.toDataURL('image/webp').startsWith('data:image/webp'))
}

/**
 * A picture of at most `targetBytes`, or null if it can't be used. A picture that can't be read here is returned
 * unchanged, up to `IMAGE_UPLOAD_MAX_BYTES`. Never throws.
 */
export async function compressImageForUpload(
  file: File,
  targetBytes = IMAGE_UPLOAD_TARGET_BYTES,
): Promise<File | null> {
  if (!isImageFile(file)) return null
  if (file.size <= targetBytes) return file
  const type = isJpeg(file) || !canEncodeWebp() ? 'image/jpeg' : 'image/webp'
  try {
    return await shrinkPicture(file, {
      longestSide: LONGEST_SIDE,
      shortestSide: SHORTEST_SIDE,
      qualities: QUALITIES,
      targetBytes,
      type,
    })
  } catch {
    // The service may know a format that this web view doesn't.
    return file.size <= IMAGE_UPLOAD_MAX_BYTES ? file : null
  }
}

interface ShrinkOptions {
  longestSide: number
  /** The longest side never gets shorter than this. */
  shortestSide?: number
  /** Best first */
  qualities: readonly number[]
  targetBytes?: number
  /** A picture of at most `longestSide` and this many bytes is returned unchanged. */
  fineBytes?: number
  type?: 'image/jpeg' | 'image/webp'
}

/** Null if the picture has no size or can't be made small enough. Rejects if it can't be read. */
export async function shrinkPicture(file: File, options: ShrinkOptions): Promise<File | null> {
  const { longestSide, shortestSide = 1, qualities, type = 'image/jpeg' } = options
  const { targetBytes = Infinity, fineBytes = 0 } = options
  const address = URL.createObjectURL(file)
  try {
    const image = await decode(address)
    const longest = Math.max(image.naturalWidth, image.naturalHeight)
    if (longest === 0) return null
    if (longest <= longestSide && file.size <= fineBytes) return file
    for (
      let side = Math.min(longest, longestSide);
      side >= shortestSide;
      side = Math.floor(side * SIDE_STEP)
    ) {
      const canvas = draw(image, side / longest, type)
      for (const quality of canvas ? qualities : []) {
        const blob = await new Promise<Blob | null>((resolve) => canvas!.toBlob(resolve, type, quality))
        if (blob && blob.size <= targetBytes)
          return new File([blob], outputName(file.name, type), { type, lastModified: file.lastModified })
      }
    }
    return null
  } finally {
    URL.revokeObjectURL(address)
  }
}

async function decode(address: string): Promise<HTMLImageElement> {
  const image = new Image()
  await new Promise((resolve, reject) => {
    image.addEventListener('load', resolve)
    image.addEventListener('error', () => reject(new Error('image-decode-failed')))
    image.src = address
  })
  return image
}

/** Null if the phone has no memory for a picture of this size */
function draw(image: HTMLImageElement, scale: number, type: string): HTMLCanvasElement | null {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  const context = canvas.getContext('2d')
  if (!context) return null
  if (type === 'image/jpeg') {
    // JPEG has no transparency: transparent parts would turn black.
    context.fillStyle = '#ffffff'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

const outputName = (name: string, type: string) =>
  `${name.replace(/\.[^.]*$/, '') || 'image'}${type === 'image/jpeg' ? '.jpg' : '.webp'}`
