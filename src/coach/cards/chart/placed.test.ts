/*
 * Checks how a chart's key is recognised in a link target, and how cards are then dropped, reduced
 * or stripped of figures so that nothing appears twice. The tests share two cards: one with two
 * charts and one without data, which has to pass through unchanged.
 */
import { expect, test } from 'vitest'
import type { TurnCard } from '../../messages/turns'
import { cardsBelowReplies, chartKeyOf, chartWithKey, withoutRepeatedFigures } from './placed'

test.each([
  ['training-chart-7', 'training-chart-7'],
  ['/app/training-chart-7?wide', 'training-chart-7'],
  ['chart:training-chart-load', 'training-chart-load'],
  ['"training-chart-7"', 'training-chart-7'],
  ['training-chart-', null],
  ['/training-chart-7/more.png', null],
  ['https://a.example/my-training-chart-7', null],
])('the link %s refers to the chart %s', (target, key) => {
  expect(chartKeyOf(target)).toBe(key)
})

const drawn = {
  key: 'm1',
  data: {
    title: '两张',
    keys: ['training-chart-1', 'training-chart-2'],
    figures: [{ key: 'km' }],
    charts: [
      { key: 'training-chart-1', title: '配速' },
      { key: 'training-chart-2', title: '' },
    ],
  },
} as unknown as TurnCard
const draft = { key: 'm2', data: {} } as TurnCard
const under = (content: string) => cardsBelowReplies([drawn, draft], [{ content }])

test('a chart that the text refers to isn’t shown again below it', () => {
  expect(under('看图 ![](training-chart-1) 和 [图](/a/training-chart-2?x "负荷")')).toEqual([draft])
  // The key training-chart-2 is a prefix of training-chart-21, but the 1 after it isn't a
  // character that can end a key, so the card stays whole.
  expect(under('看图 ![](training-chart-21)')).toEqual([drawn, draft])
  // The figures go with the first chart, which the text shows, so the remaining card has none.
  const [rest] = under('看图 ![](training-chart-1)')
  expect(rest!.data).toMatchObject({ charts: [{ key: 'training-chart-2' }], figures: [] })
})

test('figures that several cards share are only shown on the first card', () => {
  // The draft between the two cards has no figures, so it is skipped here.
  const [first, , second] = withoutRepeatedFigures([drawn, draft, { ...drawn, key: 'm3' }])
  expect([first, second!.data]).toEqual([drawn, { ...drawn.data, figures: [] }])
})

test('a chart in the text is shown without the others of its card, and only the first has the card’s figures', () => {
  expect(chartWithKey([draft, drawn], 'training-chart-1')).toMatchObject({
    title: '配速',
    figures: [{ key: 'km' }],
  })
  // The second chart's title is empty, so the card's own title is used.
  expect(chartWithKey([draft, drawn], 'training-chart-2')).toMatchObject({ title: '两张', figures: [] })
  expect(chartWithKey([draft, drawn], 'training-chart-3')).toBeNull()
})
