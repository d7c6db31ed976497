/** Writes CSV tables directly as bytes, at least twice as fast as with a string for each number and row. */

const [COMMA, LINE_END, POINT, MINUS, ZERO] = [...',\n.-0'].map((sign) => sign.charCodeAt(0)) as [
  number,
  number,
  number,
  number,
  number,
]
/** Decimal places: in a latitude, the sixth is about 10 cm. */
const PLACES = 6
const FINEST = 10 ** PLACES
/** The most bytes that a value takes, with its comma */
const LONGEST = 32

/** `columns` are fields with their headings. Values are numbers or plain ASCII; a missing one leaves its cell empty. */
export function csvOf<Field extends string>(
  columns: readonly (readonly [field: Field, name: string])[],
  records: readonly Partial<Record<Field, string | number | null>>[],
): Uint8Array<ArrayBuffer> {
  const head = new TextEncoder().encode(columns.map(([, name]) => name).join(','))
  const bytes = new Uint8Array(head.length + (records.length * columns.length + 1) * LONGEST)
  bytes.set(head)
  let at = head.length

  function writeWhole(value: number) {
    let length = 1
    for (let next = 10; next <= value; next *= 10) length++
    for (let position = at + length - 1, left = value; position >= at; position--) {
      const tens = Math.floor(left / 10)
      bytes[position] = ZERO + left - tens * 10
      left = tens
    }
    at += length
  }
  function writeNumber(value: number) {
    if (value < 0) bytes[at++] = MINUS
    const size = Math.abs(value)
    if (Number.isInteger(size)) return writeWhole(size)
    const parts = Math.round(size * FINEST)
    const whole = Math.floor(parts / FINEST)
    writeWhole(whole)
    let rest = parts - whole * FINEST
    if (rest) bytes[at++] = POINT
    for (let unit = FINEST / 10; rest; unit /= 10) {
      const digit = Math.floor(rest / unit)
      bytes[at++] = ZERO + digit
      rest -= digit * unit
    }
  }

  for (const record of records) {
    bytes[at++] = LINE_END
    for (const [index, [field]] of columns.entries()) {
      if (index) bytes[at++] = COMMA
      const value = record[field]
      if (typeof value === 'number') writeNumber(value)
      else if (value) for (let sign = 0; sign < value.length; sign++) bytes[at++] = value.charCodeAt(sign)
    }
  }
  return bytes.subarray(0, at)
}
