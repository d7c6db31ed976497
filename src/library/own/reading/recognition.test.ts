/*
 * Checks that a table followed directly by text becomes a block of its own and that its separator
 * row is dropped.
 */
import { expect, test } from 'vitest'
import { pageBlocks } from './recognition'

test('a recognised page is divided into tables and paragraphs, whose lines are joined', () => {
  const text = '一周怎么排\n\n| 星期 | 练什么 |\n| --- | --- |\n| 二 | 慢跑 |\n不跑的日子\n也是练习'
  expect(pageBlocks(text)).toEqual([
    { text: '一周怎么排' },
    {
      rows: [
        ['星期', '练什么'],
        ['二', '慢跑'],
      ],
    },
    { text: '不跑的日子也是练习' },
  ])
})
