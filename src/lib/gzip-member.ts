/** A gzip header without a file name, a time or an operating system */
const HEADER = new Uint8Array([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 0xff])

/**
 * A file from a ZIP archive, made into a gzip file without compressing it again. It can be uploaded as it is; the
 * functions below read its original content.
 */
export class GzipMemberFile extends File {
  constructor(
    readonly deflated: BlobPart,
    name: string,
    readonly crc32: number,
    /** Uncompressed, in bytes, as the archive declares it */
    readonly rawSize: number,
    lastModified: number,
  ) {
    const trailer = new DataView(new ArrayBuffer(8))
    trailer.setUint32(0, crc32, true)
    trailer.setUint32(4, rawSize % 2 ** 32, true)
    super([HEADER, deflated, trailer], name, { lastModified })
  }
}

export const isGzipMemberFile = (file: File): file is GzipMemberFile => file instanceof GzipMemberFile

export const originalFileSize = (file: File) => (isGzipMemberFile(file) ? file.rawSize : file.size)

const BYTES_AT_ONCE = 64 * 1024

/** A decompressor returns all output of a chunk at once, up to a thousand times its size. Small chunks limit that. */
const inSmallPieces = () =>
  new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, controller) {
      for (let at = 0; at < bytes.length; at += BYTES_AT_ONCE) {
        controller.enqueue(bytes.subarray(at, at + BYTES_AT_ONCE))
      }
    },
  })

async function gunzipper(): Promise<ReadableWritablePair<Uint8Array, Uint8Array>> {
  if (typeof DecompressionStream === 'function') {
    return new DecompressionStream('gzip') as ReadableWritablePair<Uint8Array, Uint8Array>
  }
  const { Gunzip } = await import('fflate')
  const gunzip = new Gunzip()
  return new TransformStream<Uint8Array, Uint8Array>({
    start(controller) {
      gunzip.ondata = (bytes) => controller.enqueue(bytes)
    },
    transform: (bytes) => gunzip.push(bytes),
    flush: () => gunzip.push(new Uint8Array(), true),
  })
}

/** The original content, piece by piece */
export async function contentStream(file: File): Promise<ReadableStream<Uint8Array>> {
  const content: ReadableStream<Uint8Array> = file.stream()
  return isGzipMemberFile(file)
    ? content.pipeThrough(inSmallPieces()).pipeThrough(await gunzipper())
    : content
}

/** The first bytes of the original content, enough to tell the kind of file without unpacking all of it */
export async function readFileHead(file: File, byteCount: number): Promise<Uint8Array> {
  if (!isGzipMemberFile(file)) return new Uint8Array(await file.slice(0, byteCount).arrayBuffer())
  const reader = (await contentStream(file)).getReader()
  const head = new Uint8Array(byteCount)
  let gathered = 0
  while (gathered < byteCount) {
    const { done, value } = await reader.read()
    if (done) break
    head.set(value.subarray(0, byteCount - gathered), gathered)
    gathered += Math.min(value.length, byteCount - gathered)
  }
  reader.cancel().catch(() => {})
  return head.subarray(0, gathered)
}

/**
 * Unpacks a `GzipMemberFile`; any other file is returned unchanged. An archive may declare false sizes, so `count` gets
 * the size of each unpacked piece and can throw to stop.
 */
export async function gunzipFile(file: File, count: (bytes: number) => void = () => {}): Promise<File> {
  if (!isGzipMemberFile(file)) return file
  const pieces: BlobPart[] = []
  const reader = (await contentStream(file)).getReader()
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      count(value.length)
      pieces.push(value as Uint8Array<ArrayBuffer>)
    }
  } finally {
    reader.cancel().catch(() => {})
  }
  return new File(pieces, file.name, { type: file.type, lastModified: file.lastModified })
}
