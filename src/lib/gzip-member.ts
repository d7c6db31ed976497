/** As every gzip member begins that says nothing of its origin. */
const HEADER = new Uint8Array([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 0xff])

/**
 * Compressed data straight out of a ZIP archive as a gzip file, without compressing it again. It is uploaded as it
 * is; who wants to look inside reads it through the functions below.
 */
export class GzipMemberFile extends File {
  /** Uncompressed, in bytes */
  readonly rawSize: number

  constructor(deflated: BlobPart, name: string, crc32: number, rawSize: number, lastModified: number) {
    const trailer = new DataView(new ArrayBuffer(8))
    trailer.setUint32(0, crc32, true)
    trailer.setUint32(4, rawSize % 2 ** 32, true)
    super([HEADER, deflated, trailer], name, { lastModified })
    this.rawSize = rawSize
  }
}

export const isGzipMemberFile = (file: File): file is GzipMemberFile => file instanceof GzipMemberFile

export const originalFileSize = (file: File) => (isGzipMemberFile(file) ? file.rawSize : file.size)

export const canDecompressGzip = () => typeof DecompressionStream === 'function'

export const gunzipStream = (file: GzipMemberFile) =>
  file.stream().pipeThrough(new DecompressionStream('gzip'))

/** The first bytes of the uncompressed content, enough to tell the kind of file without inflating all of it. */
export async function readFileHead(file: File, byteCount: number): Promise<Uint8Array> {
  if (!isGzipMemberFile(file)) return new Uint8Array(await file.slice(0, byteCount).arrayBuffer())
  const reader = gunzipStream(file).getReader()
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

/** The plain file; any other file stays as it is. */
export async function gunzipFile(file: File): Promise<File> {
  if (!isGzipMemberFile(file)) return file
  const content = await new Response(gunzipStream(file)).blob()
  return new File([content], file.name, { type: file.type, lastModified: file.lastModified })
}

export const readFileText = async (file: File) => (await gunzipFile(file)).text()
