// @vitest-environment happy-dom
import readExcelFile from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { activity, plan, today } from '@/training/test-records'
import type { TrainingCalendar } from './content/calendar'
import { doneTraining } from './content/done'
import { plannedTraining } from './content/planned'
import { trainingText } from './content/text'
import { LAYOUTS, writePage } from './pages/layouts'
import { sharedCalendarPage } from './shared'
import { trainingTable } from './table/training-table'

/** The colours come from the document, so these tests need one. */

const HOSTILE = '=1+1 </script><img src=x onerror=alert(1)> "\' & 跑步\u000b🏃'

/**
 * One run of 5 km in 30 minutes, and two plans, on the 10th and the 13th. The tests below count on
 * `today` lying between those plans, so that one is past and the other still to come. The hostile
 * text stands in every field a person could have written.
 */
const calendar: TrainingCalendar = {
  dateFrom: '2026-03-09',
  dateTo: '2026-03-15',
  title: HOSTILE,
  today,
  done: doneTraining([activity(1, { name: HOSTILE }, { distance: 5, exerciseTime: 'PT30M' })]),
  planned: plannedTraining(
    {
      soloTrainSets: ['2026-03-10', '2026-03-13'].map((date, index) =>
        plan(index, {
          date,
          details: {
            name: HOSTILE,
            description: HOSTILE,
            paceRange: HOSTILE,
            planCoach: { detail: { why: HOSTILE } },
            planAuxiliary: [{ name: HOSTILE, sets: 3, reps: 10, cue: HOSTILE }],
          },
        }),
      ),
      teamTrainSets: [],
      trainResults: [],
    },
    today,
  ),
  paces: [],
}

// `text` is left out because `writePage` has no page for it.
test.each(LAYOUTS.filter(({ value }) => value !== 'text'))(
  'hostile text stays text on the exported page $label',
  ({ value }) => {
    // The cast only satisfies the types; `value` runs through each page layout.
    const { page } = writePage(
      value as 'week',
      calendar,
      { theme: 'auto', style: 'journal' },
      { isFile: true },
    )
    const read = new DOMParser().parseFromString(page, 'text/html')
    expect(read.querySelectorAll('img, [onerror]')).toHaveLength(0)
    // With `isFile` the page brings one script of its own. A second one would mean that the
    // hostile text had become markup.
    expect(read.querySelectorAll('script')).toHaveLength(1)
    expect(read.querySelector('h1')!.textContent).toBe(HOSTILE)
  },
)

// Compares the whole text of the note, so a lost line break or added space around it fails the
// test.
test('the exported cards show a session’s note with its line breaks', () => {
  const description = '第一行：=SUM(A1)\n第二行'
  const soloTrainSets = [plan(1, { date: calendar.dateFrom, details: { name: '长距离', description } })]
  const planned = plannedTraining({ soloTrainSets, teamTrainSets: [], trainResults: [] }, today)
  const look = { theme: 'light', style: 'plain' } as const
  const { page } = writePage('cards', { ...calendar, planned }, look, { isFile: true })
  expect(new DOMParser().parseFromString(page, 'text/html').querySelector('.note')!.textContent).toBe(
    description,
  )
})

// The two sessions share the same task and differ only in name. The second name already says 5 公里,
// so its facts are reduced to the pace.
test('beside its bar, a planned session on the week sheet repeats no distance', () => {
  const stretch = (name: string, value: number, intensityValue = {}) => ({
    name,
    targetType: 'DISTANCE',
    targetValue: { value, unit: 'KM' },
    intensityValue,
  })
  // 250 seconds per kilometre are 4 × 60 + 10, hence the 4:10 expected below.
  const quick = { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 250, to: 250 }
  const trainTask = { children: [stretch('热身', 2), stretch('节奏', 5, quick), stretch('放松', 1)] }
  const soloTrainSets = ['长距离', '5 公里节奏跑'].map((name, id) =>
    plan(id, { date: calendar.dateFrom, details: { activityType: 'RUN', name, trainTask } }),
  )
  const planned = plannedTraining({ soloTrainSets, teamTrainSets: [], trainResults: [] }, today)
  const look = { theme: 'light', style: 'journal' } as const
  const { page } = writePage('week', { ...calendar, planned }, look, { isFile: true })
  const facts = new DOMParser()
    .parseFromString(page, 'text/html')
    .querySelectorAll('.planned p:last-child small')
  // Of the 2 + 5 + 1 km only the quick 5 are mentioned, and only where the name doesn't give them.
  expect([...facts].map(({ textContent }) => textContent)).toEqual(['其中 5 公里 · 4:10/公里', '4:10/公里'])
})

test('a shared calendar lists planned sessions, and a session’s note opens in place instead of over the page', () => {
  const [dateFrom, dateTo] = [calendar.dateFrom, calendar.dateTo]
  // Placed on the last day, so that `.day:last-child` finds it in the second page below.
  const plans = [{ date: dateTo, name: '长距离', description: '全程能聊天', activityType: 'RUN' }]
  const narrow = sharedCalendarPage({ dateFrom, dateTo, plans }, 'light')
  // Without the third argument the note is looked for in the list, with it in the day's own cell.
  const row = new DOMParser().parseFromString(narrow, 'text/html').querySelector('.keys details')!
  expect(row.querySelector('summary b')!.textContent).toBe('长距离')
  expect(row.querySelector('.note')!.textContent).toBe('全程能聊天')

  const page = sharedCalendarPage({ dateFrom, dateTo, plans }, 'light', true)
  const session = new DOMParser().parseFromString(page, 'text/html').querySelector('.day:last-child details')!
  expect(session.querySelector('summary b')!.textContent).toBe('长距离')
  expect(session.querySelector('.note')!.textContent).toBe('全程能聊天')
  // An overlay might open out of sight.
  expect(session.querySelector('.sheet')).toBeNull()
  // It would be the day on which the page is read.
  expect(page).not.toContain('导出于')

  // Only the day of a shared run is known.
  const sessions = [{ date: dateFrom, activityType: 'RUN', distanceKm: 8, durationSeconds: 2400 }]
  // The 8 km have to appear with two decimals.
  const ran = sharedCalendarPage({ dateFrom, dateTo, sessions }, 'light', true)
  expect(ran).toContain('8.00')
  expect(ran).not.toMatch(/上午|下午/)
})

test('the spreadsheet contains days as dates, distances as numbers, and what people wrote as text', async () => {
  const [weeks, sessions] = await readExcelFile(Buffer.from(await trainingTable(calendar).arrayBuffer()))
  // XML 1.0 doesn't allow the vertical tab, and a spreadsheet is made of XML, so this character
  // alone is expected to be missing.
  const written = HOSTILE.replace('\u000b', '')
  expect([weeks!.sheet, sessions!.sheet]).toEqual(['周日历', '训练明细'])
  expect(weeks!.data[0]![0]).toBe(written)
  expect(weeks!.data[5]![1]).toContain(written)

  // The sessions begin after four rows: the run, then the plan of the same day, then the later
  // plan.
  const [run, past, coming] = sessions!.data.slice(4)
  // A date-only string is read as midnight UTC. Comparing with a `Date` fails if the cell holds
  // the day as text.
  const day = new Date('2026-03-10')
  expect(run!.slice(0, 8)).toEqual([
    day,
    '训练',
    written,
    5,
    expect.anything(),
    expect.anything(),
    '强度未知',
    '是',
  ])
  expect(past!.slice(0, 3)).toEqual([day, '计划', written])
  // Only the past plan is marked as having no linked training; the coming one leaves that cell
  // empty.
  expect([past![10], coming![10]]).toEqual(['未关联训练', null])
})

// The title is emptied so that the first line begins with the days. The run and the past plan each
// get a line for Tuesday, and 5 km in 30 minutes make the 6:00 per kilometre.
test('the exported text mentions a missing record only for planned sessions whose day is past', () => {
  const text = trainingText({ ...calendar, title: '' }, { withPaces: true, withStretches: true })
  const lines = text.split('\n')
  expect(lines[0]).toBe('3月9日 – 15日 · 5.0 公里 · 1 次')
  expect(lines[1]).toContain('周二 3月10日  ')
  expect(lines[1]).toContain('5.0 公里，6:00/公里，30 分钟')
  expect(lines[2]).toContain('计划（没有记录）')
  // The space after 计划 matters: the remark about a missing record would put a bracket there.
  expect(lines[3]).toMatch(/^周五 3月13日 {2}计划 /)
})
