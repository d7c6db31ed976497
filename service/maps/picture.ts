/*
 * Paints a square picture in memory and encodes it as a PNG. createPicture covers the ground
 * first, and fill and stroke then blend over whatever is there, so later calls lie on top of
 * earlier ones. The three functions it returns share one array of pixels, and toPng only reads it,
 * so drawing can go on afterwards.
 */
import { crc32, deflateSync } from 'node:zlib'

export type Colour = readonly [red: number, green: number, blue: number]
export type Ground = (x: number, y: number) => Colour
export type Line = readonly (readonly [x: number, y: number])[]

/** A square picture to fill and draw on */
export function createPicture(side: number, ground: Ground) {
  // Three floats a pixel, row by row, so that blended colours keep their fractions until the
  // picture is written out.
  const pixels = new Float32Array(side * side * 3)
  // Cover is the weight of the new colour: 200 over 100 at 0.25 gives 125. The coordinates must
  // lie in the picture; callers make sure of it with span or their own loops.
  function paint(x: number, y: number, colour: Colour, cover = 1) {
    const at = (y * side + x) * 3
    for (let channel = 0; channel < 3; channel++) {
      pixels[at + channel]! += (colour[channel]! - pixels[at + channel]!) * cover
    }
  }
  for (let y = 0; y < side; y++) for (let x = 0; x < side; x++) paint(x, y, ground(x, y))

  /** The pixels between two coordinates, as far as they are in the picture */
  const span = (from: number, to: number): [first: number, end: number] => [
    Math.max(0, Math.ceil(from)),
    Math.min(side, Math.ceil(to)),
  ]

  function fill(outline: Line, inside: Ground) {
    for (let y = 0; y < side; y++) {
      const crossings = outline.flatMap(([toX, toY], index) => {
        // For the first point, index -1 is the last one, which closes the outline without
        // repeating a point.
        const [x, fromY] = outline.at(index - 1)!
        // Counts an edge only if its ends lie on different sides of the row. Level edges drop out,
        // so the division never meets a zero.
        return fromY > y === toY > y ? [] : [x + ((toX - x) * (y - fromY)) / (toY - fromY)]
      })
      crossings.sort((a, b) => a - b)
      // Between the first and second crossing is inside, between the second and third outside, and
      // so on. Crossings at 2.3 and 5.7 paint pixels 3, 4 and 5.
      for (let index = 1; index < crossings.length; index += 2) {
        const [first, end] = span(crossings[index - 1]!, crossings[index]!)
        for (let x = first; x < end; x++) paint(x, y, inside(x, y))
      }
    }
  }

  /** A line thinner than a pixel is drawn one pixel wide, but fainter. */
  function stroke(line: Line, colour: Colour, width: number) {
    // At width 3 the reach is 2: full colour up to 1 pixel from the middle of the line, fading to
    // nothing at 2.
    const reach = Math.max(width, 1) / 2 + 0.5
    for (const [index, [toX, toY]] of line.slice(1).entries()) {
      const [fromX, fromY] = line[index]!
      const [east, south] = [toX - fromX, toY - fromY]
      const [top, bottom] = span(Math.min(fromY, toY) - reach, Math.max(fromY, toY) + reach)
      const [left, right] = span(Math.min(fromX, toX) - reach, Math.max(fromX, toX) + reach)
      for (let y = top; y < bottom; y++) {
        for (let x = left; x < right; x++) {
          // How far along the segment the nearest point lies, from 0 to 1 once clamped, which
          // rounds the ends. For two equal points the 1 avoids dividing by zero, and a dot is
          // drawn.
          const share = ((x - fromX) * east + (y - fromY) * south) / (east ** 2 + south ** 2 || 1)
          const nearest = Math.max(0, Math.min(1, share))
          const away = Math.hypot(x - fromX - nearest * east, y - fromY - nearest * south)
          if (away < reach) paint(x, y, colour, Math.min(1, reach - away) * Math.min(1, width))
        }
      }
    }
  }

  function toPng(): Uint8Array<ArrayBuffer> {
    // One byte more than the colours need in each row: a side of 256 takes 769 bytes a row.
    // Storing a float here drops its fraction.
    const rows = Buffer.alloc(side * (side * 3 + 1))
    for (let y = 0; y < side; y++) {
      // Each row begins with its filter type, which stays 0 (none).
      for (let at = 0; at < side * 3; at++) rows[y * (side * 3 + 1) + 1 + at] = pixels[y * side * 3 + at]!
    }
    const head = Buffer.alloc(13)
    head.writeUInt32BE(side, 0)
    head.writeUInt32BE(side, 4)
    // 8 bits a channel, and colour type 2, plain RGB without alpha. The three bytes after them
    // stay 0: standard compression and filtering, no interlacing.
    head.set([8, 2], 8)
    return new Uint8Array(
      Buffer.concat([
        Buffer.from('\x89PNG\r\n\x1A\n', 'latin1'),
        pngPart('IHDR', head),
        pngPart('IDAT', deflateSync(rows)),
        pngPart('IEND', Buffer.alloc(0)),
      ]),
    )
  }
  return { fill, stroke, toPng }
}

function pngPart(name: string, body: Buffer): Buffer {
  // Length, name, body and checksum, in the order PNG asks for. The length counts the body alone,
  // while the checksum covers name and body, so the name has to be in place before it is computed.
  const part = Buffer.concat([Buffer.alloc(4), Buffer.from(name), body, Buffer.alloc(4)])
  part.writeUInt32BE(body.length, 0)
  part.writeUInt32BE(crc32(part.subarray(4, -4)), part.length - 4)
  return part
}
