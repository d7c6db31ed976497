/*
 * Synthesizes a voice note as a WAV file and remembers its text under the attachment's id, so that
 * `voiceNoteText` can later return it without listening to the sound. An id without a stored text
 * gets the text from `coachBehaviour`.
 */
import type { ChatAttachment } from '../../src/lib/api/talk.ts'
import { coachBehaviour } from '../coach/behaviour.ts'
import { storeBytes } from '../files.ts'
import { worldPart, type World } from '../world.ts'
import { newAttachmentId } from './uploads.ts'

/** The voice notes of the sample people are hummed, one tone for each character of the text. */

const RATE = 8000
const HEADER = 44

function hum(seconds: number, text: string): ArrayBuffer {
  const length = Math.round(seconds * RATE)
  const bytes = new ArrayBuffer(HEADER + length)
  const view = new DataView(bytes)
  const write = (at: number, word: string) =>
    [...word].forEach((sign, index) => view.setUint8(at + index, sign.charCodeAt(0)))
  write(0, 'RIFF')
  // The size leaves out the first 8 bytes: 2 seconds are 16,000 samples, so 16,036 is written.
  view.setUint32(4, HEADER - 8 + length, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, RATE, true)
  // Bytes per second equal the sample rate, because a sample is one channel of 8 bits.
  view.setUint32(28, RATE, true)
  view.setUint16(32, 1, true)
  view.setUint16(34, 8, true)
  write(36, 'data')
  view.setUint32(40, length, true)
  const words = [...text]
  for (let at = 0; at < length; at += 1) {
    const position = (at / length) * words.length
    // Between 150 and 239 Hz: `a` has code point 97, and 97 % 90 = 7 gives 157 Hz.
    const tone = 150 + ((words[Math.floor(position)]?.codePointAt(0) ?? 0) % 90)
    // Rises from 0 to 40 and falls back within each character, so tones change where it is silent.
    const loudness = Math.sin(Math.PI * (position % 1)) * 40
    // Samples of 8 bits are unsigned in WAV, so silence is 128 and values stay within 88 to 168.
    view.setUint8(HEADER + at, 128 + Math.round(loudness * Math.sin((2 * Math.PI * tone * at) / RATE)))
  }
  return bytes
}

const texts = worldPart('voices', () => new Map<number, string>())

export function voiceNote(world: World, seconds: number, text: string): ChatAttachment {
  const id = newAttachmentId(world)
  texts(world).set(id, text)
  const bytes = hum(seconds, text)
  return {
    id,
    mediaType: 'AUDIO',
    contentType: 'audio/wav',
    fileName: 'voice.wav',
    sizeBytes: bytes.byteLength,
    durationMs: Math.round(seconds * 1000),
    object: storeBytes(world, 'talk', bytes, 'audio/wav'),
  }
}

/** The text of a sample person's voice note. Users' recordings all have the same text, see `coachBehaviour`. */
export const voiceNoteText = (world: World, attachmentId: number): string =>
  texts(world).get(attachmentId) ?? coachBehaviour(world).hears
