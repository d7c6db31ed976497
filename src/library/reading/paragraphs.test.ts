/*
 * Checks how printed lines are joined into paragraphs.
 */
import { expect, test } from 'vitest'
import { reflowParagraphs } from './paragraphs'

test('the lines of a printed page are joined into paragraphs, except at blank lines and list items', () => {
  // The hyphen of `endur-` goes, English lines gain a space, Chinese ones don't.
  expect(reflowParagraphs('build endur-\nance in\nweeks\n1. 慢跑\n再跑\r\n2、歇\n \n 完 ')).toEqual([
    'build endurance in weeks',
    '1. 慢跑再跑',
    '2、歇',
    '完',
  ])
  expect(reflowParagraphs(' \n ')).toEqual([])
})
