/*
 * Writes the figures of a card as a value and a unit, kept apart so that they can be styled
 * separately. The figure's format picks the notation; an unknown one falls back to a whole number.
 */
import { pace, type Quantity } from '@/training/quantities'
import type { ChartFigure } from './spec'

const UNITS: Readonly<Record<string, string>> = {
  bpm: '次/分',
  'bpm/%': '次/分',
  km: '公里',
  m: '米',
  '秒/km': '秒/公里',
  's/km': '秒/公里',
}
const unitName = (unit: string) => UNITS[unit] ?? unit

/**
 * `toFixed` writes a hyphen, which becomes a real minus sign: −4 gives "−4.0", 4 gives "+4.0" and
 * 0 gives "0.0" without a sign.
 */
const withSign = (value: number) => `${value > 0 ? '+' : ''}${value.toFixed(1)}`.replace('-', '−')

const FORMATS: Readonly<Record<string, (value: number, unit: string) => Quantity>> = {
  pace: (value) => pace(value) ?? { value: '—', unit: '' },
  // An empty unit falls back to the format's own.
  km: (value, unit) => ({ value: value.toFixed(1), unit: unitName(unit || 'km') }),
  meters: (value, unit) => ({ value: String(Math.round(value)), unit: unitName(unit || 'm') }),
  percent: (value) => ({ value: value.toFixed(1), unit: '%' }),
  signed: (value, unit) => ({ value: withSign(value), unit: unitName(unit) }),
}

export const formatFigure = ({
  value,
  unit,
  format,
}: Pick<ChartFigure, 'value' | 'unit' | 'format'>): Quantity =>
  FORMATS[format]?.(value, unit) ?? { value: String(Math.round(value)), unit: unitName(unit) }

/** The value while the story counts it up; `share` goes from 0 to 1. */
export const countedUp = (value: number, share: number) =>
  Math.round(value * (1 - (1 - share) ** 3) * 10) / 10
