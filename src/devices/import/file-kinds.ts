/*
 * Recognises archives, activity files and health exports by name, and looks into FIT and CSV files
 * where the name isn't enough. These checks read a bounded head; only counting a Garmin list goes
 * through the whole text. For FIT, readFitFileType walks the records and relies on readDefinition
 * for the length of each message until it reaches the declared type. For CSV, the first line with
 * text is split, normalised and compared with known column names.
 */
import { contentStream, readFileHead } from '@/lib/gzip-member'

/** Tells from a file's name or its first bytes what the file contains. */

export type ActivityFileType = 'CSV' | 'FIT' | 'TCX'

/**
 * Takes what follows the last dot: `Run.FIT` gives `fit`, and a name without a dot gives an empty
 * string.
 */
const extensionOf = (name: string) => /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? ''
/**
 * Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole name.
 */
export const baseNameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

export const isArchive = ({ name }: { name: string }) => extensionOf(name) === 'zip'

export function activityFileType(name: string): ActivityFileType | null {
  const extension = extensionOf(name).toUpperCase()
  return extension === 'CSV' || extension === 'FIT' || extension === 'TCX' ? extension : null
}

/** The health and profile files of a Garmin account's export */
const HEALTH_EXPORT =
  /(?:sleepdata|healthstatusdata|fitnessagedata|heartratezones|userbiometricprofiledata|personalrecord)\.json$|^(?:udsfile_|metricsmaxmetdata_).*\.json$|^user_profile\.json$/
/**
 * The patterns are in lower case and partly anchored to the start of the base name, so both
 * conversions must come before the test.
 */
export const isHealthExportFile = (path: string) => HEALTH_EXPORT.test(baseNameOf(path).toLowerCase())

// ---- FIT ----

const FIT_SCAN_BYTES = 4096
const FIT_HEADER_BYTES = 14
const FILE_ID_MESSAGE = 0
const TYPE_FIELD = 0
const ACTIVITY_FILE = 4

interface MessageDefinition {
  message: number
  fields: { number: number; size: number }[]
  developerBytes: number
}

/** The type that a FIT file declares; null if none was found */
export function readFitFileType(bytes: Uint8Array): number | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < FIT_HEADER_BYTES) return null
  const headerSize = bytes[0]!
  const tag = String.fromCharCode(...bytes.subarray(8, 12))
  if ((headerSize !== 12 && headerSize !== 14) || tag !== '.FIT') return null

  const end = Math.min(bytes.length, headerSize + FIT_SCAN_BYTES)
  const definitions = new Map<number, MessageDefinition>()
  for (let at = headerSize; at < end;) {
    const header = bytes[at++]!
    const isCompressed = Boolean(header & 0x80)
    if (!isCompressed && header & 0x40) {
      const defined = readDefinition(view, at, end, Boolean(header & 0x20))
      if (!defined) return null
      // A later definition with the same number replaces the earlier one, and data records follow
      // the latest.
      definitions.set(header & 15, defined.definition)
      at = defined.end
      continue
    }
    // A compressed header has its number in bits 5 and 6, a normal one in the low four: 0xA0 gives
    // 1.
    const definition = definitions.get(isCompressed ? (header >> 5) & 3 : header & 15)
    if (!definition) return null
    for (const { number, size } of definition.fields) {
      // The fields before this one have already moved `at`, so it points at the type's own byte.
      if (definition.message === FILE_ID_MESSAGE && number === TYPE_FIELD) return at < end ? bytes[at]! : null
      at += size
    }
    if (definition.message === FILE_ID_MESSAGE) return null
    at += definition.developerBytes
  }
  return null
}

function readDefinition(view: DataView, at: number, end: number, hasDeveloperFields: boolean) {
  // A definition has five fixed bytes after its header: a reserved one, the byte order, two for
  // the message number and the field count. With `at` 15 and 5 fields, fieldsAt is 20 and
  // fieldsEnd 35.
  if (at + 5 > end) return null
  const fieldsAt = at + 5
  const fieldsEnd = fieldsAt + 3 * view.getUint8(at + 4)
  if (fieldsEnd > end) return null
  const definition: MessageDefinition = {
    message: view.getUint16(at + 2, view.getUint8(at + 1) === 0),
    fields: [],
    developerBytes: 0,
  }
  for (let field = fieldsAt; field < fieldsEnd; field += 3) {
    definition.fields.push({ number: view.getUint8(field), size: view.getUint8(field + 1) })
  }
  if (!hasDeveloperFields) return { definition, end: fieldsEnd }
  if (fieldsEnd >= end) return null
  const developerEnd = fieldsEnd + 1 + 3 * view.getUint8(fieldsEnd)
  if (developerEnd > end) return null
  for (let field = fieldsEnd + 1; field < developerEnd; field += 3) {
    // Only the sizes are kept, since data records merely have to skip these bytes.
    definition.developerBytes += view.getUint8(field + 1)
  }
  return { definition, end: developerEnd }
}

/**
 * Watches also write settings, sleep and whole days of heart rate as FIT. If a file is `unknown`, the service decides.
 */
export async function sniffFitFile(file: File): Promise<'activity' | 'other' | 'unknown'> {
  try {
    const type = readFitFileType(await readFileHead(file, FIT_HEADER_BYTES + FIT_SCAN_BYTES))
    if (type === null) return 'unknown'
    return type === ACTIVITY_FILE ? 'activity' : 'other'
  } catch {
    // A failed read must not look like `other`, because collectFiles drops those files.
    return 'unknown'
  }
}

// ---- CSV ----

const CSV_HEAD_BYTES = 8192

export function splitCsvLine(line: string): string[] {
  const cells = ['']
  let isQuoted = false
  for (let at = 0; at < line.length; at++) {
    const character = line[at]!
    // Inside quotes a doubled quote stands for one: `a,"b ""c"", d"` gives the cells `a` and `b
    // "c", d`.
    if (isQuoted && character === '"' && line[at + 1] === '"') {
      cells[cells.length - 1] += '"'
      at++
    } else if (character === '"') isQuoted = !isQuoted
    else if (character === ',' && !isQuoted) cells.push('')
    else cells[cells.length - 1] += character
  }
  return cells.map((cell) => cell.trim())
}

/** `距离(米)` becomes `距离米`, and `Heart Rate` becomes `heartrate`. */
export const normalizeCsvHeader = (cell: string) => cell.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, '')

const firstLine = (head: Uint8Array) =>
  // The decoder drops a byte-order mark.
  new TextDecoder()
    .decode(head)
    .split(/\r?\n/)
    .find((line) => line.trim()) ?? ''

const LIST_COLUMNS = [
  ['活动类型', 'activitytype'],
  ['日期', 'date'],
  ['距离', 'distance', '时间', 'time', '热量消耗', '卡路里', 'calories'],
]
const TIME_COLUMNS = ['timestamp', 'time', 'date', '日期美国', '日期']
const SAMPLE_COLUMNS =
  'positionlatitude positionlat latitude 纬度 positionlongitude positionlong longitude 经度 heartrate 心率 cadence 步频 distance 距离米 power 功率 enhancedspeed speed 速度米秒 enhancedaltitude elevation elevationmeters altitude altitudemeters 海拔米 海拔'.split(
    ' ',
  )

function columnsOf(line: string) {
  const columns = new Set(splitCsvLine(line).map(normalizeCsvHeader))
  return { haveOneOf: (names: readonly string[]) => names.some((name) => columns.has(name)) }
}

/**
 * Each of the three groups needs at least one of its columns: `Laps,Time,Distance` fails for want
 * of an activity type and a date.
 */
export const isGarminActivityListHeader = (line: string) => LIST_COLUMNS.every(columnsOf(line).haveOneOf)

/** Whether a CSV inside an archive is about training at all */
export function isActivityCsvHead(head: Uint8Array): boolean {
  const line = firstLine(head)
  if (isGarminActivityListHeader(line)) return true
  // Accepts a file that starts with dated rows instead of a header. splitCsvLine returns at least
  // one cell, so the first exists even for an empty line.
  if (/^\d{4}([-/.])\d{1,2}[-/.]\d{1,2}/.test(splitCsvLine(line)[0]!)) return true
  const columns = columnsOf(line)
  // `Date,Notes` has a time column but no sample column and is refused; `Timestamp,Heart Rate` has
  // both.
  return columns.haveOneOf(TIME_COLUMNS) && columns.haveOneOf(SAMPLE_COLUMNS)
}
export const isActivityCsv = async (file: File) => isActivityCsvHead(await readFileHead(file, CSV_HEAD_BYTES))

/** The number of activities in a list from Garmin Connect; null for any other CSV */
export async function countGarminActivityList(file: File): Promise<number | null> {
  if (!isGarminActivityListHeader(firstLine(await readFileHead(file, CSV_HEAD_BYTES)))) return null
  // The header line isn't an activity: four lines mean three.
  return (await countLines(file)) - 1
}

/** No real list is longer, but a file in an archive may unpack without end. */
const LONGEST_LIST_BYTES = 128 * 2 ** 20

/** Counts the lines that aren't empty, without loading the whole text. */
async function countLines(file: File): Promise<number> {
  const reader = (await contentStream(file)).getReader()
  let lines = 0
  let hasText = false
  for (let left = LONGEST_LIST_BYTES; ;) {
    const { done, value } = await reader.read()
    // A last line without a line break still counts.
    if (done) return lines + Number(hasText)
    left -= value.length
    if (left < 0) throw new Error('activity-list-too-long')
    for (const byte of value) {
      if (byte === 10) {
        // Spaces and carriage returns don't exceed 32, so a blank line adds 0.
        lines += Number(hasText)
        hasText = false
      } else if (byte > 32) hasText = true
    }
  }
}
