// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { CoachContextRef } from '@/lib/api/coach'
import { subjectOfText, withDraft } from './begun-draft'

const draftFor = (name: string, teamId: number) => ({
  draft: `帮我把下面这些课原样录进团队课表（${name}），不要改动内容：\n`,
  about: { kind: 'TEAM', teamId } satisfies CoachContextRef,
})
const first = draftFor('江湾跑团', 1)
/**
 * This name begins with the first team's, so cutting 二队 out of a text leaves a draft that names
 * the other team.
 */
const second = draftFor('江湾跑团二队', 2)
const WEEK = '周六 慢跑 8 公里'

test('only a conversation that begins with the last draft is about its team', () => {
  const text = withDraft('', second) + WEEK
  const subjects = [
    text,
    text.replace('不要改动内容', '配速都去掉'),
    text.replace('江湾跑团二队', '江湾跑团'),
    '我这周跑了多少',
  ].map(subjectOfText)
  // Rewording the instruction keeps the subject, but changing the team's name loses it.
  expect(subjects).toEqual([second.about, second.about, null, null])

  withDraft('', { draft: '帮我把下面这些课原样录进课表，不要改动内容：\n' })
  // The text is the same as before, but the last draft is now one without a team. `subjectOfText`
  // depends on the latest `withDraft` call.
  expect(subjectOfText(text)).toBeNull()
})

test('a new draft replaces the last one, unless the runner has added something', () => {
  const before = withDraft('另外，膝盖', first)
  expect(before).toBe(`另外，膝盖\n\n${first.draft}`)
  expect(withDraft(before, second)).toBe(`另外，膝盖\n\n${second.draft}`)
  // The week added after the second draft makes it the runner's own text, so it stays and the new
  // draft goes below it.
  const text = withDraft(second.draft + WEEK, first)
  expect(text).toBe(`${second.draft}${WEEK}\n\n${first.draft}`)
  // With sessions for two teams, the conversation is about neither.
  expect(subjectOfText(text)).toBeNull()
})
