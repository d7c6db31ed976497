import type { ActivityShareCardModel } from '../card/model'

/** An activity's figures, runner and time, as its posters show them */
export interface PosterWords {
  hero: ActivityShareCardModel['stats'][number] | null
  rest: ActivityShareCardModel['stats']
  /** The runner's name; without one, the app's */
  who: string
  /** 12.23 周三 18:42 */
  moment: string
}

export interface PosterProps {
  model: ActivityShareCardModel
  words: PosterWords
  /** What the poster's QR code opens */
  link: string
}

export const posterWordsOf = ({ stats, ownerName, when }: ActivityShareCardModel): PosterWords => ({
  hero: stats[0] ?? null,
  rest: stats.slice(1),
  who: ownerName ?? 'Strivon',
  moment: when ? [when.short, when.weekday, when.time].filter(Boolean).join(' ') : '',
})

/** 用时 1:00:44 · 心率 157 bpm; breaks only between figures */
export const figuresText = (stats: ActivityShareCardModel['stats']) =>
  stats.map(({ label, value, unit }) => [label, value, unit].filter(Boolean).join('\u00a0')).join(' · ')

const [DIGIT_EM, SIGN_EM, UNIT_PX] = [0.62, 0.23, 60]
/** The size at which the largest figure fits into a width in px together with its unit */
export function heroSize({ value, unit }: NonNullable<PosterWords['hero']>, width: number, largest: number) {
  const digits = value.replaceAll(/\D/g, '').length
  const ems = digits * DIGIT_EM + (value.length - digits) * SIGN_EM
  return `${Math.min(largest, Math.floor((width - (unit ? UNIT_PX : 0)) / ems))}px`
}

const DIGITS = '〇一二三四五六七八九十'
/** 二十三 */
export function chineseNumber(number: number): string {
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return `${tens > 1 ? DIGITS[tens] : ''}${tens ? '十' : ''}${ones || !tens ? DIGITS[ones] : ''}`
}

export const POSTER_STYLES = [
  { value: 'cover', label: '松绿封面', swatch: '#0c5f58' },
  { value: 'ticket', label: '票根', swatch: '#e8dfcf' },
  { value: 'calendar', label: '撕页日历', swatch: '#1c1917' },
  { value: 'washi', label: '和纸', swatch: '#dfd8ca' },
  { value: 'wave', label: '青海波', swatch: '#19392b' },
  { value: 'charm', label: '御守', swatch: '#5c281e' },
] as const
export type PosterStyle = (typeof POSTER_STYLES)[number]['value']
