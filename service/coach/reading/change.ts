import { scriptFor } from '../choosing.ts'
import { scriptWithId } from '../scripts.ts'

/** What a runner wants changed, and whether it is something planned */

export type Does =
  /** Days or sessions go */
  | 'free'
  /** A session goes to another day */
  | 'move'
  /** Two days for one another */
  | 'swap'
  /** All that comes, because it is too much */
  | 'ease'
  /** A session, or all of some days, shorter or longer */
  | 'less'
  | 'more'
  /** Another session in its place */
  | 'replace'
  | 'add'
  /** A plan from the beginning */
  | 'make'
  /** What is wanted of the race */
  | 'goal'
  /** A race that the runner has entered */
  | 'enter'
  /** The race is off, or on another day */
  | 'race'
  /** Another hour of the same day */
  | 'time'
  /** Only these days are left to run on */
  | 'only'
  /** More than one of these at once */
  | 'several'
  /** Something of it, and he has to ask what */
  | 'open'
  /** All stays as it was */
  | 'keep'

const TO_HOUR = /[挪改换移调推放](?:[到成在])?(?:早上|上午|中午|下午|傍晚|晚上)/
const TO_DAY = /[挪改换移调推放][到成在]?(?:下?周|今|明|后天|大后天|\d)/
const STRIDES = /冲刺|加速|百米|100米/

/** 砍三成, 去掉两组 */
const SOME_OF_IT = /[砍减去拿掉]\S{0,3}(\d+%|[一两二三四五]成|一半|\d+公里|[一两二三\d]组)/

/** 周四的恢复跑挪到晚上 stays on its day, 周二的冲刺去掉 leaves the run before them, 砍三成 most of it. */
export function rather(text: string, does: Does | undefined): 'another-hour' | 'shorter-session' | null {
  if (does === 'move' && TO_HOUR.test(text) && !TO_DAY.test(text)) return 'another-hour'
  return does === 'free' && (STRIDES.test(text) || SOME_OF_IT.test(text)) ? 'shorter-session' : null
}

/** It asks to change something planned; null for all else, whatever word for changing it holds. */
export function changeAsked(text: string): Does | null {
  const script = scriptFor(text)
  const other = rather(text, script.does)
  return (other ? scriptWithId(other) : script).does ?? null
}
