import { expect, test } from 'vitest'
import { periodsIn } from './periods.ts'

test.each([
  [2024, '2024-02-10', '2024-02-24', '2024-06-10', '2024-09-17'],
  [2025, '2025-01-29', '2025-02-12', '2025-05-31', '2025-10-06'],
  [2026, '2026-02-17', '2026-03-03', '2026-06-19', '2026-09-25'],
  [2027, '2027-02-06', '2027-02-20', '2027-06-09', '2027-09-15'],
  [2028, '2028-01-26', '2028-02-09', '2028-05-28', '2028-10-03'],
  [2030, '2030-02-03', '2030-02-17', '2030-06-05', '2030-09-12'],
])('the feasts of %i stand where the calendar on the wall has them', (year, ...days) => {
  const found = ['春节', '元宵', '端午', '中秋'].map(
    (feast) => periodsIn(`${year}年${feast}`, '2026-12-26')[0]?.from,
  )
  expect(found).toEqual(days)
  const [eve, third] = ['除夕', '大年初三'].map((day) => periodsIn(day, `${year}-01-01`, 'future')[0]?.from)
  const newYear = Date.parse(days[0]!)
  expect([eve, third].map((day) => (Date.parse(day!) - newYear) / 86_400_000)).toEqual([-1, 2])
})

test.each([
  ['这学期跑了多少', '2026-09-01', '2026-12-28'],
  ['上学期跑了多少', '2026-02-20', '2026-06-30'],
  ['入冬以来跑了多少', '2026-12-01', '2026-12-28'],
  ['国庆前一周跑了多少', '2026-09-24', '2026-09-30'],
  ['今年前三个月跑了多少', '2026-01-01', '2026-03-31'],
  ['前两天跑了多少', '2026-12-26', '2026-12-27'],
])('%s is of that time alone', (question, from, to) => {
  expect(periodsIn(question, '2026-12-28')).toMatchObject([{ from, to }])
})
