/*
 * Checks where `titleWords` lets a title break, with the browser's word segmenter and without it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { titleWords } from './title-words'

afterEach(() => vi.unstubAllGlobals())

test('a title never breaks before a comma or 与, nor after an opening bracket', () => {
  const titles = ['上坡看近，下坡放松', '组与组之间', '再读《跑步笔记》（第二版）']
  for (const title of titles) {
    const words = titleWords(title)
    expect(words.join('')).toBe(title)
    // Without this, a title returned whole would pass the other checks.
    expect(words.length).toBeGreaterThan(1)
    expect(words.filter((word) => /^[，与》）]|[《（]$/.test(word))).toEqual([])
  }
})

test('a title stays whole in browsers that can’t find its words', () => {
  // The code looks for `Segmenter` in `Intl`, so an empty object stands for a browser without it.
  vi.stubGlobal('Intl', {})
  expect(titleWords('上坡看近，下坡放松')).toEqual(['上坡看近，下坡放松'])
})
