/*
 * Checks how the files are joined, using tiny libraries built in memory, so that the expected
 * result can be read off the test. `exercise` and `files` supply complete defaults, and a test
 * overrides only what it is about. Names, search words and the completeness check are covered
 * separately.
 */
import { expect, test } from 'vitest'
import { mergeLibraryFiles, type LibraryFiles } from './merge'
import type { ExerciseLibraryEntry } from '@/training/strength/library'

const exercise = (id: string, name: string, more: Partial<ExerciseLibraryEntry> = {}) => ({
  id,
  name,
  name_zh: '',
  body_part: 'upper legs',
  target: 'quads',
  secondary: [],
  equipment: 'body weight',
  instructions: [],
  instructions_zh: [],
  ...more,
})

/**
 * `count` is taken from the list that is passed in, so the files agree until a test cuts one.
 */
const files = (exercises: ExerciseLibraryEntry[], changes: Partial<LibraryFiles> = {}): LibraryFiles => ({
  library: {
    source: {},
    license_text: '',
    count: exercises.length,
    labels_zh: { body_part: {}, muscle: {}, equipment: {} },
    search_aliases_zh: { name: { 跳: ['jump'] }, muscle: {}, equipment: {} },
    exercises,
  },
  additions: { exercises: [] },
  traits: { labels: { mechanism: {}, support: {}, direction: {} }, exercises: {} },
  names: {},
  ...changes,
})

test('a preferred name is only used for the exercise that it was chosen for, and a blank name is never used', () => {
  // 0652 has a preferred name, but only as “pull-up”. Under another English name it gets the
  // listed one, trimmed to 引体. The listed name of 0662 is blank, so its own empty `name_zh`
  // remains.
  const names = { '0652': ' 引体 ', '0662': ' ' }
  const nameOf = (entry: ExerciseLibraryEntry) =>
    mergeLibraryFiles(files([entry], { names })).exercises[0]!.name_zh
  expect(nameOf(exercise('0652', 'pull-up'))).toBe('引体向上')
  expect(nameOf(exercise('0652', 'pull-up with chair'))).toBe('引体')
  expect(nameOf(exercise('0662', 'push-up on knees'))).toBe('')
})

test('the other names of an added exercise become search words, unless its id is taken', () => {
  // 跳 already stands for “jump”, so “ankle hops” must be appended to it. The second exercise has a
  // taken id, so 蹲跳 must not turn up either.
  const additions = {
    exercises: [
      { ...exercise('ssc-01', 'ankle hops'), aliases: [' Pogo跳', '', '跳'] },
      { ...exercise('0001', 'squat jump'), aliases: ['蹲跳'] },
    ],
  }
  const library = mergeLibraryFiles(files([exercise('0001', 'squat')], { additions }))
  expect(library.exercises.map(({ name }) => name)).toEqual(['squat', 'ankle hops'])
  expect(library.exercises[1]).not.toHaveProperty('aliases')
  expect(library.search_aliases_zh.name).toEqual({ 跳: ['jump', 'ankle hops'], pogo跳: ['ankle hops'] })
})

test('a library file with missing exercises is refused', () => {
  const cut = files([exercise('0001', 'squat'), exercise('0002', 'plank')])
  // The count was set to 2 before this, so it no longer fits the one exercise that is left.
  cut.library.exercises.pop()
  expect(() => mergeLibraryFiles(cut)).toThrow('动作库文件不完整')
})
