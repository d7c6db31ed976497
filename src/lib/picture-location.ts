/**
 * Removes the location from a picture file without decoding the picture, so it also works for formats that this web
 * view can't show. Most other metadata of the camera is removed too, except in raw pictures. The orientation stays, and
 * what affects how the picture looks: colours, animation, brightness.
 */

type Clean = (bytes: Uint8Array) => Uint8Array[]

const latin = new TextDecoder('latin1')
const textAt = (bytes: Uint8Array, from: number, length: number) =>
  latin.decode(bytes.subarray(from, from + length))
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

export async function withoutLocations(form: FormData): Promise<FormData> {
  const cleaned = new FormData()
  for (const [name, value] of form) {
    cleaned.append(name, typeof value === 'string' ? value : await withoutLocation(value))
  }
  return cleaned
}

/** Files that `KINDS` doesn't list are returned unchanged. */
async function withoutLocation(file: File): Promise<File> {
  const head = latin.decode(await file.slice(0, 16).arrayBuffer())
  const clean = KINDS.find(([beginning]) => beginning.test(head))?.[1]
  if (!clean) return file
  const pieces = clean(new Uint8Array(await file.arrayBuffer())) as BlobPart[]
  return new File(pieces, file.name, { type: file.type, lastModified: file.lastModified })
}

const KINDS: readonly (readonly [beginning: RegExp, clean: Clean])[] = [
  [/^\xff\xd8/, cleanJpeg],
  [/^[^]PNG/, cleanPng],
  [/^GIF8/, cleanGif],
  [/^RIFF[^]{4}WEBP/, cleanWebp],
  [/^(II\*\0|MM\0\*)/, cleanRaw],
  // HEIC, AVIF and JPEG XL; videos have another name after `ftyp`.
  [/^[^]{4}(ftyp(hei|hev|mif|msf|avif|avis)|JXL )/, cleanBoxed],
]

// ---- Metadata of all formats. Most is overwritten, not cut out, because many files find their parts by offset. ----

const ORIENTATION = 0x0112
/** The size in bytes of the shortest EXIF block with an orientation */
const SHORTEST_EXIF = 26

function cleanExif(block: Uint8Array) {
  const begins = textAt(block, 0, 32).search(/II\*\0|MM\0\*/)
  if (begins < 0 || begins + SHORTEST_EXIF > block.length) return void block.fill(0)
  const exif = block.subarray(begins)
  const orientation = orientationIn(exif)
  exif.fill(0)
  const view = viewOf(exif)
  view.setUint32(0, 0x4d4d002a)
  view.setUint32(4, 8)
  view.setUint16(8, 1)
  view.setUint16(10, ORIENTATION)
  view.setUint16(12, 3)
  view.setUint32(14, 1)
  view.setUint16(18, orientation)
}

/** Bytes per value, by its TIFF type */
const VALUE_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4]

/** The entries of a TIFF directory, with the offset of their values. Up to four bytes are in the entry itself. */
function entriesOf(tiff: Uint8Array, directory: number) {
  const view = viewOf(tiff)
  const isLittle = tiff[0] === 0x49
  const entries: { tag: number; at: number; size: number }[] = []
  const end = directory + 2 <= tiff.length ? directory + 2 + 12 * view.getUint16(directory, isLittle) : 0
  for (let entry = directory + 2; entry < end && entry + 12 <= tiff.length; entry += 12) {
    const size = (VALUE_BYTES[view.getUint16(entry + 2, isLittle)] ?? 1) * view.getUint32(entry + 4, isLittle)
    const at = size > 4 ? view.getUint32(entry + 8, isLittle) : entry + 8
    entries.push({ tag: view.getUint16(entry, isLittle), at, size })
  }
  return entries
}
const firstDirectory = (tiff: Uint8Array) => viewOf(tiff).getUint32(4, tiff[0] === 0x49)

function orientationIn(exif: Uint8Array) {
  const entry = entriesOf(exif, firstDirectory(exif)).find(({ tag }) => tag === ORIENTATION)
  return entry ? viewOf(exif).getUint16(entry.at, exif[0] === 0x49) : 1
}

/** Clears text such as XMP, unless it is about HDR brightness and mentions no place. */
function cleanText(block: Uint8Array) {
  const words = latin.decode(block)
  const isAboutLight = /hdrgm:|HDRGainMap/.test(words)
  if (!isAboutLight || /gps|location|city|country|state|latitude|longitude/i.test(words)) block.fill(0)
}

// ---- Raw pictures: TIFF files ----

const GPS = 0x8825
/** Description, XMP, IPTC and Photoshop data */
const TEXT_TAGS = [0x010e, 0x02bc, 0x83bb, 0x8649]

function cleanRaw(bytes: Uint8Array): Uint8Array[] {
  const clear = ({ at, size }: { at: number; size: number }) => bytes.fill(0, at, at + size)
  for (const entry of entriesOf(bytes, firstDirectory(bytes))) {
    if (TEXT_TAGS.includes(entry.tag)) clear(entry)
    if (entry.tag === GPS)
      entriesOf(bytes, viewOf(bytes).getUint32(entry.at, bytes[0] === 0x49)).forEach(clear)
  }
  return [bytes]
}

// ---- JPEG ----

/** JFIF, colours, and what refers to a second picture with the HDR brightness */
const DRAWS_JPEG = /^(\xe0|\xee|\xe2(ICC_PROFILE|MPF|urn:iso:std:iso:ts:21496))/

function cleanJpeg(bytes: Uint8Array): Uint8Array[] {
  const view = viewOf(bytes)
  let at = 2
  while ((at = bytes.indexOf(0xff, at)) >= 0 && at + 4 <= bytes.length) {
    const mark = bytes[at + 1]!
    if (mark === 0xff) at += 1
    else if (mark <= 0x01 || (mark >= 0xd0 && mark <= 0xd8)) at += 2
    else if (mark === 0xd9) {
      // Only another picture may follow the first. Phones also append a video, which is cut off.
      const end = at + 2
      at = end
      while (bytes[at] === 0) at++
      if (bytes[at] !== 0xff || bytes[at + 1] !== 0xd8) return [bytes.subarray(0, end)]
    } else {
      const end = at + 2 + view.getUint16(at + 2)
      const isNote = (mark >= 0xe0 && mark <= 0xef) || mark === 0xfe
      if (isNote && !DRAWS_JPEG.test(textAt(bytes, at + 1, 1) + textAt(bytes, at + 4, 32))) {
        const note = bytes.subarray(at + 4, end)
        if (textAt(note, 0, 4) === 'Exif') cleanExif(note)
        else cleanText(note)
      }
      at = end
    }
  }
  return [bytes]
}

// ---- PNG ----

const DRAWS_PNG = /^([A-Z]...|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|mDC[Vv]|cLL[Ii]|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)$/

function cleanPng(bytes: Uint8Array): Uint8Array[] {
  const view = viewOf(bytes)
  const pieces = [bytes.subarray(0, 8)]
  for (let at = 8; at + 12 <= bytes.length;) {
    const name = textAt(bytes, at + 4, 4)
    const end = at + 12 + view.getUint32(at)
    const isExif = name === 'eXIf' && end <= bytes.length
    if (isExif) {
      cleanExif(bytes.subarray(at + 8, end - 4))
      view.setUint32(end - 4, crc32(bytes.subarray(at + 4, end - 4)))
    }
    if (isExif || DRAWS_PNG.test(name)) pieces.push(bytes.subarray(at, end))
    if (name === 'IEND') break
    at = end
  }
  return pieces
}

function crc32(bytes: Uint8Array) {
  let crc = -1
  for (const byte of bytes) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0)
  }
  return ~crc >>> 0
}

// ---- GIF ----

/** Repetition and colours */
const DRAWS_GIF = /^(NETSCAPE|ANIMEXTS|ICCRGBG1)/

function cleanGif(bytes: Uint8Array): Uint8Array[] {
  const afterColours = (flags: number, at: number) => at + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  const afterBlocks = (at: number) => {
    while (bytes[at]) at += 1 + bytes[at]!
    return at + 1
  }
  let at = afterColours(bytes[10]!, 13)
  const pieces = [bytes.subarray(0, at)]
  while (at < bytes.length) {
    const from = at
    const isImage = bytes[at] === 0x2c
    if (!isImage && bytes[at] !== 0x21) break
    at = afterBlocks(isImage ? afterColours(bytes[at + 9]!, at + 10) + 1 : at + 2)
    const kind = isImage ? 0 : bytes[from + 1]
    const isNote = kind === 0xfe || (kind === 0xff && !DRAWS_GIF.test(textAt(bytes, from + 3, 8)))
    if (!isNote) pieces.push(bytes.subarray(from, at))
  }
  return [...pieces, new Uint8Array([0x3b])]
}

// ---- WebP ----

const DRAWS_WEBP = /^(VP8.|ALPH|ANIM|ANMF|ICCP)$/

function cleanWebp(bytes: Uint8Array): Uint8Array[] {
  const view = viewOf(bytes)
  const whole = Math.min(bytes.length, 8 + view.getUint32(4, true))
  for (let at = 12; at + 8 <= whole;) {
    const name = textAt(bytes, at, 4)
    const size = view.getUint32(at + 4, true)
    const content = bytes.subarray(at + 8, at + 8 + size)
    if (name === 'EXIF') cleanExif(content)
    else if (!DRAWS_WEBP.test(name)) cleanText(content)
    at += 8 + size + (size % 2)
  }
  return [bytes.subarray(0, whole)]
}

// ---- HEIC, AVIF, JPEG XL: boxes within boxes ----

interface Box {
  name: string
  /** The offset of its name */
  nameAt: number
  from: number
  to: number
}

function boxesIn(bytes: Uint8Array, at: number, end: number): Box[] {
  const view = viewOf(bytes)
  const boxes: Box[] = []
  while (at + 8 <= end) {
    const size = view.getUint32(at)
    const isLong = size === 1 && at + 16 <= end
    const length = isLong ? Number(view.getBigUint64(at + 8)) : size || end - at
    const to = Math.min(end, at + Math.max(8, length))
    boxes.push({ name: textAt(bytes, at + 4, 4), nameAt: at + 4, from: at + (isLong ? 16 : 8), to })
    at = to
  }
  return boxes
}

const DRAWS_BOXED = /^(ftyp|meta|mdat|moov|JXL |jxl.|jbrd)$/
/** Animations are stored like videos, with the same metadata. */
const HAS_METADATA = /^(moov|trak)$/

function cleanBoxed(bytes: Uint8Array): Uint8Array[] {
  const clear = ({ nameAt, from, to }: Box) => {
    bytes.set([0x66, 0x72, 0x65, 0x65], nameAt)
    bytes.fill(0, from, to)
  }
  const clearNotes = ({ from, to }: Box) => {
    for (const box of boxesIn(bytes, from, to)) {
      if (/^(udta|meta|uuid)$/.test(box.name)) clear(box)
      else if (HAS_METADATA.test(box.name)) clearNotes(box)
    }
  }
  for (const box of boxesIn(bytes, 0, bytes.length)) {
    if (!DRAWS_BOXED.test(box.name)) clear(box)
    else if (box.name === 'meta') cleanItems(bytes, box)
    else if (HAS_METADATA.test(box.name)) clearNotes(box)
  }
  return [bytes]
}

/** `iinf` lists the items of a picture, and `iloc` says where each is stored. */
function cleanItems(bytes: Uint8Array, { from, to }: Box) {
  const boxes = new Map(boxesIn(bytes, from + 4, to).map((box) => [box.name, box]))
  const [names, locations, data] = [boxes.get('iinf'), boxes.get('iloc'), boxes.get('idat')]
  if (!names || !locations) return

  let at = 0
  const read = (size: number) => {
    let number = 0
    for (const end = at + size; at < end; at++) number = number * 256 + (bytes[at] ?? 0)
    return number
  }

  const notes = new Map<number, string>()
  for (const item of boxesIn(bytes, names.from + (bytes[names.from] ? 8 : 6), names.to)) {
    at = item.from + 4
    const id = read(bytes[item.from]! > 2 ? 4 : 2)
    const kind = textAt(bytes, at + 2, 4)
    if (/^(Exif|mime|uri )$/.test(kind)) notes.set(id, kind)
  }

  const version = bytes[locations.from]!
  at = locations.from + 4
  const sizes = read(2)
  const [offsetSize, lengthSize, baseSize] = [sizes >> 12, (sizes >> 8) & 15, (sizes >> 4) & 15]
  const indexSize = version ? sizes & 15 : 0
  for (let items = read(version > 1 ? 4 : 2); items > 0 && at < locations.to; items--) {
    const kind = notes.get(read(version > 1 ? 4 : 2))
    /** 0: offsets count from the start of the file; 1: from the start of `idat` */
    const origin = version ? read(2) & 15 : 0
    read(2)
    const base = read(baseSize) + (origin === 1 && data ? data.from : 0)
    for (let parts = read(2); parts > 0 && at < locations.to; parts--) {
      read(indexSize)
      const from = base + read(offsetSize)
      const part = bytes.subarray(from, from + read(lengthSize))
      if (!kind || origin > 1) continue
      if (kind === 'Exif') cleanExif(part)
      else cleanText(part)
    }
  }
}
