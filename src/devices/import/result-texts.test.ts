/*
 * Checks what the runner reads after an import: the summary, the text for an error code, the date
 * of a run and the lines for health records. The expected texts are written out in full, so a
 * change of wording has to be made here too.
 */
import { expect, test } from 'vitest'
import type { ImportStatus } from '@/lib/api/activity-files'
import {
  formatImportDate,
  healthImportSummaryLines,
  importErrorText,
  summarizeImportResult,
} from './result-texts'

/**
 * Files are named by position, so the expected detail shows which failure was chosen: for success
 * and failed it is 1.fit.
 */
const resultsOf = (statuses: ImportStatus[]) =>
  statuses.map((status, index) => ({
    status,
    fileName: `${index}.fit`,
    date: '',
    errorMsg: status === 'failed' ? 'invalid-file-content' : null,
  }))

test.each<[ImportStatus[], string, string, string]>([
  [['success', 'success', 'overwritten'], '', '导入完成：3 条训练', '其中 1 条原来就有，已更新'],
  [
    ['success', 'failed'],
    '',
    '导入完成：1 条成功，1 个文件没导进来',
    '1.fit：文件无法解析或没有有效的训练数据，请检查后重试',
  ],
  [
    ['failed', 'failed'],
    '',
    '2 个文件失败',
    '0.fit 等 2 个文件：文件无法解析或没有有效的训练数据，请检查后重试',
  ],
  [['duplicate', 'ignored'], '', '没有新的训练', '已导过或非运动记录'],
  [['success'], '网络不可用', '导入完成：1 条训练', '有一批文件没处理：网络不可用'],
  [[], '排队等了太久，请重试', '导入未完成', '排队等了太久，请重试'],
])(
  'after the import results %j and the error “%s”, the runner reads “%s”',
  (statuses, leftOver, title, detail) => {
    expect(summarizeImportResult(resultsOf(statuses), leftOver)).toMatchObject({ title, detail })
  },
)

// 138 new and 2 overwritten activities make 140, though there is only one file. With both counts
// at 0, even a successful file brings nothing new.
test('if a file lists several activities, the summary counts these, not the file', () => {
  const list = (importedCount: number, overwrittenCount: number) => [
    {
      status: 'success' as const,
      fileName: 'Activities.csv',
      date: '',
      list: { importedCount, overwrittenCount },
    },
  ]
  expect(summarizeImportResult(list(138, 2))).toMatchObject({
    title: '导入完成：140 条训练',
    detail: '其中 2 条原来就有，已更新',
  })
  expect(summarizeImportResult(list(0, 0)).kind).toBe('nothing-new')
})

// The three cases are a known code, a message that is already readable and an unknown code, which
// gets the fallback.
test.each([
  ['duplicate-activity', '该训练已存在，已跳过'],
  ['文件里没有心率', '文件里没有心率'],
  ['some-unknown-code', '导入失败，请稍后重试'],
])('the import error “%s” is shown as “%s”', (code, text) => {
  expect(importErrorText(code)).toBe(text)
})

test('the date of an imported run includes the year only if the run is from another year', () => {
  // The same instant written in UTC falls on the evening before, so the day has to be converted
  // along with the clock.
  expect(formatImportDate('2024-05-01T07:30:00+08:00', '2024-12-23')).toBe('5月1日 周三 07:30')
  expect(formatImportDate('2024-04-30T23:30:00Z', '2024-12-23')).toBe('5月1日 周三 07:30')
  expect(formatImportDate('2023-12-31', '2024-12-23')).toBe('2023年12月31日 周日')
})

test('the result for health records lists what was imported, what was kept and what couldn’t be read', () => {
  const wellness = {
    sleeps: { imported: 300, updated: 2 },
    hrv: { imported: 0, skippedNative: 9 },
    dailies: null,
  }
  // Sleeps add up to 300 + 2 = 302. The null category and the zero count for HRV leave no trace in
  // the first line.
  expect(
    healthImportSummaryLines({
      wellness,
      profileFieldsApplied: ['heightCm'],
      files: [{ fileName: 'x.json', status: 'failed' }],
    }),
  ).toEqual([
    '健康数据已写入：睡眠 302 晚',
    '已有手表实时同步记录、未覆盖：HRV 9 天',
    '训练档案已补充：身高',
    '1 个文件无法解析：x.json',
  ])
  expect(healthImportSummaryLines({})).toEqual(['无新增健康数据或档案字段'])
})
