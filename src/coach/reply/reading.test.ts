/*
 * Checks the way from Markdown text to laid-out blocks, both for finished answers and for answers
 * that grow character by character. `layout` reads a text with the coach's rules and lays out its
 * blocks, and `shape` writes the resulting tree as one string, so that expectations stay readable.
 * Some tests call the reader directly, without the layout, to look at its blocks. The last test
 * limits the time that extreme input may take.
 */
import { describe, expect, test } from 'vitest'
import type { MarkdownNode } from '@/talk/markdown/parse'
import { createMarkdownReader } from '@/talk/markdown/reader'
import { textOf } from '@/talk/markdown/tree'
import { coachMarkdownRules } from './coach-marks'
import { findNextStep, layoutBlock } from './layout/layout'

/**
 * Mixes many kinds of markup, because the growing test cuts this text after each character and so
 * stops inside each of them once.
 */
const ANSWER = `能跑进 3:05，差的是最后 10 公里。别的都够。

**底子够了。** 平均 74.5 公里，"心率"一直*稳*，6*400 米也匀。[资料：《组与组之间》，第 2 章] 章程在[这一页](https://race.example/2027)。

| 路段 | 配速 |
|---|---:|
| 前 **10** 公里 | 4:33 |
| 以后 | 4:26 |

\`\`\`
- 3 × 8 分钟
\`\`\`

1. 周三 \`慢跑\`
2. 周日

- 热了：~~按配速~~按体感跑

[做：周日的长跑改成 24 公里]，跑完告诉我。`

const layout = (text: string, isGrowing = false) =>
  createMarkdownReader(coachMarkdownRules)(text, isGrowing).map((block, index) =>
    layoutBlock(block, index === 0),
  )

/** do(先歇) for [做：先歇] */
const shape = (node: MarkdownNode): string =>
  typeof node === 'string' ? node : `${node.tag}(${node.value || node.children.map(shape).join('')})`
const shapes = (text: string, isGrowing?: boolean) => layout(text, isGrowing).map(shape)

describe('a growing answer', () => {
  // One reader gets all the prefixes in turn, as what it keeps between calls is under test. The
  // last two blocks may still change; those before them must be the same objects, which `!==`
  // checks, not merely equal ones.
  test('keeps its finished blocks and all its text with each new character', () => {
    const read = createMarkdownReader(coachMarkdownRules)
    let before: ReturnType<typeof read> = []
    for (let length = 1; length <= ANSWER.length; length++) {
      const blocks = read(ANSWER.slice(0, length), true)
      const finished = blocks.slice(0, -2)
      expect(
        finished.filter(({ element }, index) => before[index] && element !== before[index].element),
      ).toEqual([])
      // Text that was shown may only be added to, never changed or taken back. White space at its
      // end is exempt.
      for (const [index, { element }] of before.entries()) {
        const text = textOf(element).trimEnd()
        expect(textOf(blocks[index]!.element).slice(0, text.length)).toBe(text)
      }
      before = blocks
    }
    // The final reading must not depend on how the text arrived, so it is compared with that of a
    // new reader.
    expect(read(ANSWER).map(({ element }) => shape(element))).toEqual(
      createMarkdownReader(coachMarkdownRules)(ANSWER).map(({ element }) => shape(element)),
    )
    // A text that doesn't continue the last one must leave none of the old blocks behind.
    expect(read('换了一句').map(({ element }) => shape(element))).toEqual(['p(换了一句)'])
  })

  test.each([
    ['先**慢跑', ['p(先strong(慢跑))']],
    ['先**慢跑*', ['p(先strong(慢跑))']],
    ['看[这一页](https://ra', ['p(看这一页)']],
    ['看[这一页]', ['p(看这一页)']],
    ['看图。![配速与心率](training-ch', ['p(看图。)']],
    ['**看图!', ['p(strong(看图))']],
    ['少跑。[资料：《组与组', ['p(少跑。)']],
    ['[做：先歇', ['p(do(先歇))']],
    ['[停', []],
    ['慢跑\n\n-', ['p(慢跑)']],
    ['慢跑\n\n| 组 | 用时 |\n|---|---|\n| 1 | 3:', ['p(慢跑)']],
    ['写 `慢跑', ['p(写 code(慢跑))']],
    ['```\n**慢跑', ['pre(**慢跑)']],
    ['好。<toolCall name="x', ['p(好。)']],
  ])('is shown without unfinished markup at its end: %j', (text, expected) => {
    const read = createMarkdownReader(coachMarkdownRules)
    expect(read(text, true).map(({ element }) => shape(element))).toEqual(expected)
  })
})

// Many texts begin with "开头。" because the first paragraph becomes the lead; only a later block can
// become a title or a reason. Just the last block is compared.
test.each([
  ['先歇两天。周四再跑，[停：疼就走回家]。', 'lead(先歇两天。周四再跑，stop(疼就走回家)。)'],
  ['先歇两天，周四再跑。膝盖要紧。', 'lead(先歇两天，周四再跑。rest(膝盖要紧。))'],
  ['开头。\n\n**训练重点**', 'section-title(训练重点)'],
  ['开头。\n\n配速建议：', 'section-title(配速建议)'],
  ['开头。\n\n**疼不疼？**', 'p(strong(疼不疼？))'],
  ['开头。\n\n**2026**', 'p(strong(2026))'],
  ['开头。\n\n**底子够了。** 心率稳。', 'reason(reason-lead(底子够了)explanation( 心率稳。))'],
  [
    '开头。\n\n跑 6 × 1000 米，4:05–4:10/公里，150–160 bpm',
    'p(跑 metric(6 × 1000 米)，metric(4:05–4:10/公里)，metric(150–160 bpm))',
  ],
  ['开头。\n\n`5 km` 6*400 米，每 5 km/周', 'p(code(5 km) metric(6×400 米)，每 5 km/周)'],
  ['开头。\n\n[做：别的](https://a.example) `[做：码]`', 'p(a(做：别的) code([做：码]))'],
  ['开头。\n\n说"稳"，3\'51"到 4\'02"...', 'p(说“稳”，3\'51"到 4\'02"…)'],
  ['开头。\n\n重复跑 (R) -- 稳...', 'p(重复跑 (R) – 稳…)'],
  ['开头。\n\n[资料："A"*b*，第 3 页]', 'p(cite("A"*b*，第 3 页))'],
])('the last block of %j is laid out as %s', (text, expected) => expect(shapes(text).at(-1)).toBe(expected))

test('a table of three pace ranges becomes a ladder and one of two doesn’t, but in a growing answer one range is enough', () => {
  const rows = [
    '| 强度 | 配速 |',
    '|---|---|',
    '| 轻松跑 | 6:00–6:30 |',
    '| 马拉松配速 | 5:10-5:20 |',
    '| 乳酸阈 | 4:40–4:50 |',
  ]
  // Two of the lines are the header and the delimiter, so 5 lines hold three pace ranges, 4 hold
  // two and 3 hold one.
  const tagOf = (count: number, isGrowing?: boolean) =>
    layout(rows.slice(0, count).join('\n'), isGrowing)[0]?.tag
  expect([tagOf(5), tagOf(4), tagOf(3, true)]).toEqual(['pace-ladder', 'table', 'pace-ladder'])
})

test('the next-step box begins at the last line that clearly announces the next step', () => {
  const at = (text: string, isGrowing?: boolean) =>
    findNextStep(createMarkdownReader(coachMarkdownRules)(text, isGrowing))
  // The fourth block, index 3, wins over the earlier "下一步" at index 1.
  expect(at('好。\n\n下一步\n\n慢跑\n\n**Next steps:** 歇')).toBe(3)
  // Here 2 is the number of blocks, which means none was found: the words run on after "下一步"
  // without a colon.
  expect(at('好。\n\n下一步怎么走，看膝盖。')).toBe(2)
  // While the text grows, a bare "下一步" may still become such a sentence, so it doesn't count yet.
  expect(at('好。\n\n下一步', true)).toBe(2)
})

test('no text takes long to parse, however strange it is', () => {
  // Repeats the part up to about 60,000 characters, enough for work that grows with the square of
  // the length to show.
  const many = (text: string) => text.repeat(60_000 / text.length)
  const nasty = [
    ' ',
    '\t',
    ' \n',
    '[',
    '[做：|',
    '[资料： ',
    '*a_ ',
    '`a',
    '<a',
    '<aB ',
    '|',
    '| - ',
    '1',
    '1 ',
    '1:',
    '。',
    '"',
    '《',
    '12:34 ',
  ]
  const slow: string[] = []
  for (const part of nasty) {
    // Each part is tried alone, between letters and inside a table cell, since different rules
    // read it there.
    for (const text of [many(part), `a${many(part)}b`, `| a | b |\n|---|---|\n| ${many(part)}`]) {
      // CPU time, because the machine may be busy
      const begun = process.cpuUsage()
      layout(text, true)
      layout(text)
      // `cpuUsage` counts microseconds, so the limit is 1500 ms for both layouts together.
      if (process.cpuUsage(begun).user / 1000 > 1500) slow.push(text.slice(0, 40))
    }
  }
  expect(slow).toEqual([])
})
