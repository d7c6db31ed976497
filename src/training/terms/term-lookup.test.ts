/*
 * Pins down both glossary lookups: a whole text as one term or alias, and all the terms inside a
 * longer text.
 */
import { describe, expect, it } from 'vitest'
import { findGlossaryEntry, findGlossaryTerms } from './term-lookup'

it.each([
  [' 乳酸阈值 ', '乳酸阈值'],
  ['lt', '乳酸阈值'],
  ['Lt2', '高乳酸阈值'],
  ['RPE', 'RPE'],
  ['hrv', undefined],
  ['  ', undefined],
  [null, undefined],
])('the term that explains the text %j is %s', (text, term) => {
  expect(findGlossaryEntry(text)?.term).toBe(term)
})

describe('the glossary terms', () => {
  // Expected terms are ordered by position and listed once, however often they occur.
  it.each([
    ['高乳酸阈值训练', ['高乳酸阈值']],
    ['跑LT课', ['乳酸阈值']],
    ['LT2 配速和 LT', ['高乳酸阈值', '乳酸阈值']],
    ['SALT 与 LTX', []],
    ['减量周：LSD，再一次 LSD', ['减量', 'LSD']],
    ['', []],
  ])('in "%s" are %j', (text, terms) => {
    expect(findGlossaryTerms(text).map(({ term }) => term)).toEqual(terms)
  })
})
