import {
  isGarminActivityListHeader,
  normalizeCsvHeader,
  splitCsvLine,
} from '../../src/devices/import/file-kinds.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { normalizeSportType, type SportType } from '../../src/training/workout/sport.ts'
import { secondsIn, type RecordedRun } from './recorded-run.ts'

type Row = (...names: string[]) => string

const number = (text: string) => (text.trim() ? Number(text.replaceAll(',', '')) : undefined)

function tableIn(text: string): { header: string; rows: Row[] } {
  const [header = '', ...lines] = text
    .replace(/^\uFEFF/, '')
    .split(/\r?\n/)
    .filter((line) => line.trim())
  const columns = splitCsvLine(header).map(normalizeCsvHeader)
  return {
    header,
    rows: lines.map((line) => {
      const cells = splitCsvLine(line)
      return (...names) => {
        const column = columns.findIndex((name, index) => names.includes(name) && cells[index])
        return column < 0 ? '' : cells[column]!
      }
    }),
  }
}

/** 2024/5/1 07:30 becomes 2024-05-01T07:30:00, in the runner's time zone; null without a date */
const localMoment = (text: string) => {
  const [, year, month, day, time = '00:00:00'] =
    /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ](\d{1,2}:\d{2}(?::\d{2})?))?/.exec(text) ?? []
  const date = [year, month?.padStart(2, '0'), day?.padStart(2, '0')].join('-')
  return isDateKey(date) ? `${date}T${time.padStart(time.length > 5 ? 8 : 5, '0').padEnd(8, ':00')}` : null
}

/**
 * One activity for each row, with totals only; null in place of a row that can't be read. Returns null if the text
 * isn't a list of activities.
 */
export function readActivityList(text: string): (RecordedRun | null)[] | null {
  const { header, rows } = tableIn(text)
  if (!isGarminActivityListHeader(header)) return null
  return rows.map((cell) => {
    const startedAt = localMoment(cell('日期', 'date'))
    const kilometres = number(cell('距离', 'distance')) ?? 0
    const seconds = secondsIn(cell('时间', 'time'))
    if (!startedAt || Number.isNaN(kilometres) || !seconds) return null
    return {
      startedAt,
      sport: normalizeSportType(cell('活动类型', 'activitytype')) as SportType,
      name: cell('标题', 'title') || undefined,
      kilocalories: number(cell('热量消耗', '卡路里', 'calories')),
      samples: [],
      totals: { metres: kilometres * 1000, seconds },
    }
  })
}

/**
 * Reads samples with their times, or laps; laps have no date, so the runner has to give the day. Returns an error code
 * if the day is missing or invalid, null if the file can't be read.
 */
export function readCsv(text: string, day?: string): RecordedRun | string | null {
  const { rows } = tableIn(text)
  const [first] = rows
  if (!first) return null
  if (first('圈数', 'laps', 'lap')) {
    if (!day) return 'lap-summary-activity-date-required'
    if (!isDateKey(day)) return 'lap-summary-activity-date-invalid'
    const laps = rows.filter((cell) => /^\d+$/.test(cell('圈数', 'laps', 'lap')))
    const metres =
      laps.reduce((sum, cell) => sum + (number(cell('距离', '距离公里', 'distance')) ?? 0), 0) * 1000
    const seconds = laps.reduce((sum, cell) => sum + secondsIn(cell('时间', 'time')), 0)
    return seconds
      ? { startedAt: `${day}T07:00:00`, sport: 'RUN', samples: [], totals: { metres, seconds } }
      : null
  }
  const times = rows.map((cell) => Date.parse(`${localMoment(cell('timestamp', 'time', 'date', '日期'))}Z`))
  const startedAt = localMoment(first('timestamp', 'time', 'date', '日期'))
  if (!startedAt || times.some(Number.isNaN)) return null
  return {
    startedAt,
    sport: 'RUN',
    samples: rows.map((cell, index) => ({
      second: Math.round((times[index]! - times[0]!) / 1000),
      distance: number(cell('distance', '距离米')) ?? 0,
      heartRate: number(cell('heartrate', '心率')),
      cadence: number(cell('cadence', '步频')),
      elevationMeters: number(cell('elevation', 'altitude', 'enhancedaltitude', '海拔', '海拔米')),
      positionLatitude: number(cell('latitude', 'positionlat', 'positionlatitude', '纬度')),
      positionLongitude: number(cell('longitude', 'positionlong', 'positionlongitude', '经度')),
    })),
  }
}
