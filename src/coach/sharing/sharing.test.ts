/*
 * Follows a made-up answer from its messages through splitting and selection to the finished
 * document and the copied text, then checks the layout on sheets with given heights. No DOM is
 * needed, since the layout takes plain numbers.
 */
import { expect, test } from 'vitest'
import { newMessage } from '../conversation/records'
import { buildTurns } from '../messages/turns'
import { splitReplyBlocks } from './blocks'
import { buildShareDocument, layoutSharePages, shareCopyText, type MeasuredBlock } from './document'
import { buildShareItems, defaultShareSelection } from './items'

/**
 * Holds the special cases together: a source cited twice, a horizontal line, a numbered list, an
 * action mark, a chart reference, a citation mark inside code and a closing follow-up question.
 */
const ANSWER = `## 这周

**先歇两天** [资料：丹尼尔斯]，再慢跑。

---

1. [做：拉伸小腿]
2. 冰敷
3. 早睡 [资料：丹尼尔斯]

[负荷](training-chart-load)

\`\`\`
[资料：不是来源]
\`\`\`

可以接着问
- 那骑车呢`

const chart = {
  kind: 'training_visualization',
  title: '负荷',
  charts: [
    {
      chartKey: 'training-chart-load',
      title: '负荷',
      type: 'line',
      series: [{ name: '负荷', points: [{ x: 1, y: 2 }] }],
    },
  ],
}

const itemsOf = (content: string) => {
  const messages = [
    newMessage('user', '能跑吗？', { id: 'q' }),
    newMessage('tool', JSON.stringify(chart), { id: 't', toolName: 'drawChart' }),
    newMessage('assistant', content, { id: 'a' }),
  ]
  const [turn] = buildTurns(messages)
  return buildShareItems(content, { turn: turn!, cards: turn!.cards, plans: [] })
}

test('an answer is split into parts, and the chosen parts become one document', () => {
  const items = itemsOf(ANSWER)
  expect(items.map((item) => (item.kind === 'text' ? item.block.text : item.kind))).toEqual([
    '这周',
    '先歇两天，再慢跑。',
    '拉伸小腿',
    '冰敷',
    '早睡',
    'chart',
    '[资料：不是来源]',
  ])

  const chosen = defaultShareSelection(items)
  // Leaves out the second list item and the code block, so that the first and third items become
  // neighbours.
  for (const { id } of [items[3]!, items[6]!]) chosen.delete(id)
  const document = buildShareDocument(items, chosen, {
    dateLabel: '',
    question: '能跑吗？',
    withQuestion: true,
  })
  // The two remaining items form one text block and keep their own numbers, 1 and 3.
  expect(document.map((block) => ('markdown' in block ? block.markdown : block.kind))).toEqual([
    'head',
    '## 这周',
    '**先歇两天**，再慢跑。',
    '1. 拉伸小腿\n3. 早睡',
    'chart',
    'sources',
  ])
  // The chart is missing from the copied text, and the source cited twice appears once.
  expect(shareCopyText(items, chosen)).toBe('这周\n先歇两天，再慢跑。\n- 拉伸小腿\n- 早睡\n\n资料：丹尼尔斯')
})

test('neither a chart that was never drawn nor a horizontal line is a part that can be shared', () => {
  // The drawn chart isn't mentioned in the text, so it leads. The unknown reference was piece 1,
  // hence the jump from s0 to s2.
  expect(itemsOf('前。\n\n![](training-chart-other)\n\n后。').map(({ id }) => id)).toEqual([
    'lead0',
    's0b0',
    's2b0',
  ])
  expect(splitReplyBlocks('---')).toEqual([])
})

test('a heading is on the same sheet as the block after it, and a block that is taller than a sheet is scaled down', () => {
  const block = (id: string, height: number, kind: MeasuredBlock['kind'] = 'text') => ({ id, kind, height })
  const { pages, fit } = layoutSharePages([
    block('head', 80, 'head'),
    block('a', 800),
    block('b', 60, 'heading'),
    block('c', 200),
    block('d', 1980),
  ])
  // The heading would still fit at 80 + 800 + 60 = 940 of 990 pixels, but the block after it
  // wouldn't, so both move on.
  expect(pages).toEqual([['head', 'a'], ['b', 'c'], ['d']])
  expect(fit.get('d')).toEqual({ scale: 0.5, height: 990 })
})
