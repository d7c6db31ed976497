/*
 * Mounts the components that render an answer and checks the resulting DOM, then tests the
 * citation helpers directly. The live number index, built once from made-up tool results, is
 * shared by the tests that need pressable numbers, and its lap times and heart rates decide which
 * numbers in the sentences below can match. Tests that open a dialog attach the page to the
 * document body and look the dialog up in the document, not in the mounted component.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, describe, expect, test } from 'vitest'
import { requestedPage } from '@/lib/navigation'
import MarkdownText from '@/talk/markdown/MarkdownText.vue'
import { citationLabel, findCitationSource } from './citations/citation'
import { buildLiveNumberIndex } from './live/live-numbers'
import MarkdownMessage from './MarkdownMessage.vue'

/**
 * The citation uses full-width punctuation and spaces, and the digest has both a single line break
 * and a blank line; the passage test below relies on these details.
 */
const source = {
  key: 'intervals/2',
  cite: '《组与组之间》，第 2 章：最后一组',
  title: '组与组之间',
  locator: '第 2 章',
  sourceType: '书籍',
  planExample: false,
  digest: '第一组冲快三五秒，\n后面每组都要还。\n\n最后一组还能跑。',
  docTitle: null,
  sourceLine: null,
  libraryDelisted: null,
}

/**
 * Tool results reach the index as JSON text, and `as const` keeps the role a literal type instead
 * of a plain string.
 */
const tool = (toolName: string, result: unknown) =>
  ({ role: 'tool', toolName, content: JSON.stringify(result) }) as const
const lap = (index: number, durationSeconds: number, avgBpm: number) => ({
  index,
  durationSeconds,
  paceSecPerKm: String(durationSeconds),
  avgBpm,
})
/**
 * Laps 1 to 3 of activity 7 read as 3:48, 3:51 (from 231.4 seconds) and 6:30. Activity 8 adds 4:05
 * and a second lap with 166 bpm, which makes that heart rate ambiguous. The third result repeats a
 * lap of activity 7, which must not make 3:48 ambiguous, and the fourth carries an error, so its
 * 5:00 must not be found.
 */
const liveNumbers = buildLiveNumberIndex([
  tool('getTrainingActivityDetail', {
    summary: { id: 7 },
    laps: [lap(1, 228, 166), lap(2, 231.4, 168), lap(3, 390, 120)],
  }),
  tool('resolveTrainingActivity', { activityId: 8, detail: { laps: [lap(1, 245, 166), lap(2, 9, 0)] } }),
  tool('getTrainingActivityDetail', { summary: { id: 7 }, laps: [lap(1, 228, 166)] }),
  tool('getTrainingActivityDetail', { error: 'gone', summary: { id: 9 }, laps: [lap(1, 300, 150)] }),
  tool('getTrainingLoadTrend', { days: [{ date: '2026-12-20', loadRatio: 1.354 }] }),
])

beforeEach(() => {
  // Relative links are resolved against this address, and its host decides which links count as
  // leading elsewhere.
  location.href = 'https://strivon.example/app'
})

test('what other people wrote runs no scripts, loads nothing from other sites, and shows to which other site a link leads', () => {
  const page = mount(MarkdownText, {
    props: {
      content: [
        '<img src=x onerror=alert(1)> [跑](javascript:alert(1)) ![图](https://spy.example/?q=secret)',
        '[strivon.example](https://evil.example/a) [章程](//race.example/x) 见https://race.example看看',
        '![](/logo.png) [这里](/app/t/3)',
        '![](/api/storage/run.jpg?access_key=1) ![](/api/user/data-export) ![](/api/storage/../user/data-export)',
      ].join('\n\n'),
    },
  })
  // Raw HTML and a link with a script scheme stay visible as plain text instead of becoming
  // elements.
  expect(page.text()).toContain('<img src=x onerror=alert(1)> [跑](javascript:alert(1))')
  // Of the images, only two from the own site remain. Under /api just the storage folder is
  // accepted, and a path that climbs out of it with `..` is dropped too.
  expect(page.findAll('img').map((image) => image.attributes('src'))).toEqual([
    '/logo.png',
    '/api/storage/run.jpg?access_key=1',
  ])
  // An image from another site turns into a link named after its alt text. The host follows the
  // link text, except where the text already shows it or the link stays on the own site.
  expect(page.findAll('a').map((link) => [link.attributes('href'), link.text()])).toEqual([
    ['https://spy.example/?q=secret', '图(spy.example)'],
    ['https://evil.example/a', 'strivon.example(evil.example)'],
    ['https://race.example/x', '章程(race.example)'],
    ['https://race.example/', 'https://race.example'],
    ['https://strivon.example/app/t/3', '这里'],
  ])
})

test('references to something that the coach never drew are left out', () => {
  const content = '看[图表](chart)和![截图](screenshot)，再看[这里](https://race.example/a)。'
  const page = mount(MarkdownMessage, { props: { content } })
  expect(page.text()).toBe('看和，再看这里(race.example)。')
  expect(page.findAll('a, img')).toHaveLength(1)
})

describe('live numbers', () => {
  // A number that can be pressed is found by its button role, so the result lists such numbers in
  // reading order.
  const liveIn = (content: string, streaming = false) =>
    mount(MarkdownMessage, { props: { content, liveNumbers, streaming } })
      .findAll('[role=button]')
      .map((number) => number.text())

  // A number must match one activity and be meant as a result. Targets, limits, ranges, clock
  // times, code, action marks and longer times that merely contain 3:48 don't count. One paragraph
  // mixing laps of activities 7 and 8 yields nothing, while the same numbers in two list items
  // yield all four.
  test.each([
    ['第一组 3:48，第二组 3:51/公里，心率 168 次/分。', ['3:48', '3:51/公里', '168 次/分']],
    ['两次都有 166 bpm，10 秒以下的 0:09 和 5:00 没有。', []],
    ['下次压到 3:48。这次 3:51。', ['3:51']],
    ['1:03:48、3:48:10 都不是，`3:48` 和[做：跑 3:48]也不是。', []],
    ['你早上 6:30 跑，6:30 出发。今天早上凉，最慢一公里 6:30。', ['6:30']],
    ['负荷比 1.35，高了。', ['1.35']],
    ['负荷比超过 1.35。负荷比 1.35–1.5。负荷比 1.35 以内。', []],
    ['3:48、3:51、4:05、168 bpm', []],
    ['- 3:48、3:51\n- 4:05、168 bpm', ['3:48', '3:51', '4:05', '168 bpm']],
  ])('that can be pressed in “%s”: %j', (content, expected) => {
    expect(liveIn(content)).toEqual(expected)
    // While the answer is still streaming, no number can be pressed, whatever it matches.
    expect(liveIn(content, true)).toEqual([])
  })

  test.each([
    ['a tap', 'click'],
    ['Enter', 'keydown.enter'],
    ['Space', 'keydown.space'],
  ])('%s opens the lap that a number comes from, and from there the run can be opened', async (_, press) => {
    const page = mount(MarkdownMessage, {
      props: { content: '最快 3:51。', liveNumbers },
      attachTo: document.body,
    })
    await page.get('[role=button]').trigger(press)
    const sheet = () => document.querySelector('[role=dialog]')
    // The dialog appears asynchronously, hence the polling. It names lap 2 with its time and heart
    // rate, followed by all three laps of the run; the `s` flag lets the pattern span line breaks.
    await expect.poll(() => sheet()?.textContent).toMatch(/第 2 段.*3:51.*168.*3:48.*3:51.*6:30/s)
    const buttons = Array.from(sheet()!.querySelectorAll('button'))
    buttons.find(({ textContent }) => textContent === '打开这次训练')!.click()
    // The id comes from the summary of the tool result that holds the lap.
    expect(requestedPage.value).toEqual({ page: 'activity', request: { id: 7 } })
  })
})

test('only the first thing to do is underlined, and none if the answer also names something to stop', () => {
  const marksOf = (content: string) => {
    const page = mount(MarkdownMessage, { props: { content, liveNumbers } })
    return [page.findAll('.pen').length, page.findAll('svg').length]
  }
  expect(marksOf('好。\n\n[做：慢跑]，[做：早睡]。')).toEqual([1, 2])
  expect(marksOf('好。\n\n[停：疼就停]，[做：早睡]。')).toEqual([0, 2])
  // With a live number in the first paragraph, one svg is expected instead of two.
  expect(marksOf('好，3:48。\n\n[停：疼就停]，[做：早睡]。')).toEqual([0, 1])
})

test('the DOM elements of a streamed answer stay the same when the answer is finished', async () => {
  const content =
    '先歇两天。\n\n周四慢跑。[资料：《组与组之间》]\n\n| 组 | 用时 |\n|---|---|\n| 1 | 3:48 |\n\n下一步：\n\n'
  const page = mount(MarkdownMessage, { props: { content: '先歇', streaming: true } })
  const lead = page.get('p').element
  await page.setProps({ content })
  await expect.poll(() => page.find('table').exists()).toBe(true)
  // No live numbers have been passed yet, so the first button here is the citation.
  const [source, table] = [page.get('button').element, page.get('table').element]

  await page.setProps({ content: `${content}[做：慢跑]。`, streaming: false, liveNumbers })
  expect(page.text()).toMatch(/下一步慢跑。$/)
  expect([page.get('p').element, page.get('button').element, page.get('table').element]).toEqual([
    lead,
    source,
    table,
  ])
  // The live numbers arrive with the final update, so 3:48 becomes pressable inside the table that
  // was already there.
  expect(page.get('td [role=button]').text()).toBe('3:48')
})

test('a cited source opens its passage, even if the answer spells it a little differently', async () => {
  // Half-width punctuation and the missing spaces must not prevent the match with the stored
  // citation.
  const content = '第一组快了。[资料:《组与组之间》,第2章：最后一组]'
  const page = mount(MarkdownMessage, { props: { content, sources: [source] }, attachTo: document.body })
  await page.get('button').trigger('click')
  const slip = () => document.querySelector('[role=dialog]')?.textContent
  // The single line break in the digest disappears, without leaving a space between the two
  // Chinese lines.
  await expect.poll(slip).toContain('第一组冲快三五秒，后面每组都要还。')

  await page.setProps({ sources: null })
  // The dialog stays open when the sources go away and falls back to a notice.
  expect(slip()).toContain('这一段没存下内容。')
})

// Chinese titles are cut after eight characters and this Latin one after fourteen; page, year and
// time are kept outside that limit.
test.each([
  ['《跑步训练入门》，第 45 页', '跑步训练入门 p.45'],
  ['一二三四五六七八九', '一二三四五六七八…'],
  ['Lactate Threshold Training (2019a), 视频 12:30', 'Lactate Thresh… 2019a 12:30'],
])('the source %s is cited as %s', (text, label) => expect(citationLabel(text)).toBe(label))

test('a source is found by its title if the chapter differs, and the first match counts', () => {
  const other = { ...source, cite: '别的' }
  // Both entries share the title, so the order of the list decides.
  expect(findCitationSource('组与组之间，第 9 章', [other, source])).toBe(other)
  expect(findCitationSource('三十二公里以后', [other])).toBeNull()
})
