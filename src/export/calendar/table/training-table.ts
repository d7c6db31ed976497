/*
 * Lays out a training calendar as two sheets and has `workbook` turn them into a file. The week
 * sheet puts sessions as boxes of text under their days; the session sheet keeps dates, distances,
 * times and paces as numbers. Both begin with the same four head rows and estimate the height of
 * each row from its text. Intensities are passed on by their position in `INTENSITIES`, which ties
 * a box to its colour.
 */
import { paperColors } from '@/capture/paper'
import { sumOf } from '@/lib/checks'
import { daysBetween, WEEKDAY_SHORT_LABELS, type DateKey } from '@/lib/time'
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import { INTENSITY_LABELS, type IntensityClass } from '@/training/zones/anchors'
import { trainingOnDays, type TrainingCalendar } from '../content/calendar'
import { runKm, stretchesOf, type DoneTraining } from '../content/done'
import type { PlannedTraining } from '../content/planned'
import { daysOf, isWithinDays, joined, timeText, weeksOf, type DayRange } from '../content/words'
import { workbook, type Cell, type CellKind, type Row, type Sheet } from './workbook'

/** The training in two sheets: one with the weeks to look at, one with a row for each session to sort and add up. */

// ---- Cells ----

const INTENSITIES = Object.keys(INTENSITY_LABELS) as IntensityClass[]

/**
 * Spreadsheets store a date as a count of days from this one: 2024-01-01 becomes 45292.
 */
const dayNumber = (date: DateKey): number => daysBetween('1899-12-30', date)
/**
 * Spreadsheets store times as fractions of a day: 5400 seconds become 0.0625. Zero gives null like
 * a missing value, so the cell stays empty.
 */
const ofADay = (seconds: number | null): number | null => (seconds ? seconds / 86_400 : null)
const kilometres = (km: number) => `${km.toFixed(1)} km`
const shortPace = (pace: number | null) => paceText(pace, { unit: PACE_UNIT_SHORT })

const LINE = 16
/**
 * Excel allows no row higher than 409 points, so heights are capped here.
 */
const TALLEST = 409
/** A Chinese character is as wide as two letters. */
const roomOf = (text: string) => text.replaceAll(/[^\0-\xff]/gu, '..').length

/**
 * Estimates how a text wraps in a column with room for `letters`. With 25 letters, 13 Chinese
 * characters count as 26 and need two lines, so the row gets 16 × 2 + 10 = 42 points. An empty
 * line still counts as one.
 */
function heightFor(text: string, letters: number): number {
  const lines = text.split('\n').map((line) => Math.max(1, Math.ceil(roomOf(line) / letters)))
  return LINE * sumOf(lines) + 10
}

const textCell = (value: string, kind?: CellKind): Cell => ({ value, kind })

/** Title, range and a note, each over the whole width, then the column heads */
const headRows = (
  { title, dateFrom, dateTo }: TrainingCalendar,
  note: string,
  heads: readonly Cell[],
): Row[] => [
  { cells: [textCell(title || '训练日历', 'title')], height: 34 },
  { cells: [textCell(`${dateFrom} — ${dateTo}`)], height: 24 },
  { cells: [textCell(note)], height: 24 },
  { cells: heads, height: 30 },
]
/**
 * Must equal the number of rows `headRows` returns: all but the last are merged, and the last one
 * carries the filters of the session sheet.
 */
const HEAD_ROWS = 4

// ---- Weeks ----

const DAY_LETTERS = 25
const MIN_BOX_HEIGHT = 76

/**
 * A session without a distance shows its time instead. Empty lines are dropped, so a missing name
 * leaves no gap.
 */
function doneBox(run: DoneTraining): Cell {
  const { name, label, isEdited, km, seconds, pace, isRun, intensity } = run
  const lines = [
    name,
    `${label || '强度未知'}${isEdited ? '（已核对）' : ''}`,
    joined(km > 0 ? kilometres(km) : timeText(seconds), isRun && shortPace(pace)),
  ].filter(Boolean)
  // The position in `INTENSITIES` picks the colour: the third intensity becomes `zone2`.
  // `trainingTable` lists the colours in the same order.
  return textCell(lines.join('\n'), `zone${INTENSITIES.indexOf(intensity)}`)
}

const plannedBox = ({ isDone, half, name, atPace, pace }: PlannedTraining): Cell =>
  textCell(
    [`计划${isDone ? '（已练）' : ''} ${half}`.trim(), name, joined(atPace, pace)].filter(Boolean).join('\n'),
  )

/**
 * A week takes one row of dates and then as many rows as its fullest day has boxes. If one day has
 * three and the others one, that makes four rows, with empty cells filling up the shorter days.
 */
function weekRows(week: DayRange, calendar: TrainingCalendar): Row[] {
  const days = daysOf(week)
  const boxes = days.map((date) => {
    const { done, planned } = trainingOnDays({ dateFrom: date, dateTo: date }, calendar)
    return [...done.map(doneBox), ...planned.map(plannedBox)]
  })
  // Days outside the calendar's range keep their column but get no date, so that weekdays stay
  // aligned.
  const isShown = isWithinDays(calendar)
  const heads = days.map((date): Cell => ({
    value: isShown({ date }) ? dayNumber(date) : null,
    kind: 'dayHead',
  }))
  // At least one row, because the week's total needs a place even in a week without training.
  const count = Math.max(1, ...boxes.map(({ length }) => length))
  const rows = Array.from({ length: count }, (_, index): Row => {
    const cells = boxes.map((inDay) => inDay[index] ?? {})
    const heights = cells.map(({ value }) => heightFor(String(value ?? ''), DAY_LETTERS))
    // The total stands in the first row only, so that summing the column doesn't count it twice.
    // Plans are left out.
    const km = index ? {} : { value: runKm(trainingOnDays(week, calendar).done), kind: 'km' as const }
    return { cells: [...cells, km], height: Math.min(TALLEST, Math.max(MIN_BOX_HEIGHT, ...heights)) }
  })
  return [{ cells: [...heads, { kind: 'dayHead' }], height: 24 }, ...rows]
}

function weekSheet(calendar: TrainingCalendar): Sheet {
  const { done } = calendar
  const note = `跑步 ${kilometres(runKm(done))} · ${done.length} 次训练；计划单独列出，不计入实际跑量。`
  const heads = [
    ...WEEKDAY_SHORT_LABELS.map((day) => textCell(`周${day}`, 'head')),
    textCell('本周跑量 (km)', 'figureHead'),
  ]
  return {
    name: '周日历',
    widths: [...WEEKDAY_SHORT_LABELS.map(() => 27), 19],
    rows: [
      ...headRows(calendar, note, heads),
      ...weeksOf(calendar).flatMap((week) => weekRows(week, calendar)),
    ],
    merged: HEAD_ROWS - 1,
  }
}

// ---- Sessions ----

const COLUMNS: readonly [head: string, width: number, kind?: CellKind][] = [
  ['日期', 14, 'day'],
  ['类型', 9],
  ['名称', 30],
  ['距离 (km)', 14, 'km'],
  ['运动时长', 16, 'time'],
  ['平均配速 (/km)', 18, 'pace'],
  ['强度', 20],
  ['计入跑量', 12],
  ['计划目标', 24],
  ['计划配速', 20],
  ['计划状态', 18],
  ['标签来源', 16],
  ['分段说明', 52],
]

const stretchLines = ({ laps }: DoneTraining) =>
  stretchesOf(laps)
    .map(({ isWalk, label, metres, pace }) =>
      joined(`${isWalk ? '走路休息' : label || '强度未知'} ${kilometres(metres / 1000)}`, shortPace(pace)),
    )
    .join('\n')

/**
 * The values of one row, in the order of `COLUMNS`. Both functions below must return one for each
 * column, with null where it doesn't apply, since `sessionRow` finds the format by position.
 */
type Values = readonly Cell['value'][]

const doneValues = (run: DoneTraining): Values => [
  dayNumber(run.date),
  '训练',
  run.name,
  run.km,
  ofADay(run.seconds),
  ofADay(run.pace),
  run.label || '强度未知',
  run.isRun ? '是' : '否',
  null,
  null,
  null,
  run.isEdited ? '手动核对' : '系统标签',
  stretchLines(run),
]

/**
 * A distance of 0 is left empty. Date keys compare as text in the order of days, so an open plan
 * for today or later gets no status, while yesterday's is marked as having no linked training.
 */
const plannedValues = ({ date, name, km, atPace, pace, isDone }: PlannedTraining, today: DateKey): Values => [
  dayNumber(date),
  '计划',
  name,
  km || null,
  null,
  null,
  null,
  '否',
  atPace,
  pace,
  // Only past sessions can have been missed.
  isDone ? '已练' : (date < today && '未关联训练') || null,
  null,
  null,
]

/**
 * The height follows the name (index 2) and the description of the laps (index 12), the columns
 * with the longest texts. Their letter counts are two below the column widths. Moving a column
 * means changing these indexes too.
 */
function sessionRow(values: Values): Row {
  const heights = [heightFor(String(values[2] ?? ''), 28), heightFor(String(values[12] ?? ''), 50)]
  return {
    cells: values.map((value, index) => ({ value, kind: COLUMNS[index]![2] })),
    height: Math.min(TALLEST, Math.max(48, ...heights)),
  }
}

function sessionSheet(calendar: TrainingCalendar): Sheet {
  const { done, planned, today } = calendar
  // Sorting by day is stable, so on the same day completed sessions stay ahead of plans.
  const rows = [...done.map(doneValues), ...planned.map((plan) => plannedValues(plan, today))]
  const note = '日期、距离、时长、配速保留数值，可筛选和计算；计划不计入实际跑量。'
  return {
    name: '训练明细',
    widths: COLUMNS.map(([, width]) => width),
    rows: [
      ...headRows(
        calendar,
        note,
        COLUMNS.map(([head, , kind]) => textCell(head, kind && kind !== 'day' ? 'figureHead' : 'head')),
      ),
      ...rows.sort((a, b) => Number(a[0]) - Number(b[0])).map(sessionRow),
    ],
    merged: HEAD_ROWS - 1,
    filter: HEAD_ROWS,
  }
}

/**
 * Picks the hex colours out of the text in the order in which they occur; they are matched to the
 * intensities by position.
 */
const intensityColors = () =>
  paperColors(INTENSITIES.map((intensity) => `--intensity-${intensity}`)).match(/#[\da-f]{6}/gi) ?? []

/**
 * The colours lose their `#`, as the workbook expects bare digits, and an intensity for which none
 * was found becomes black.
 */
export function trainingTable(calendar: TrainingCalendar): Blob {
  const colors = intensityColors()
  return workbook(
    [weekSheet(calendar), sessionSheet(calendar)],
    INTENSITIES.map((_, index) => colors[index]?.slice(1) ?? '000000'),
  )
}
