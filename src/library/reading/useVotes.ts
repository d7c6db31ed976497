import { reactive, type InjectionKey } from 'vue'
import { libraryApi } from '@/lib/api/library'
import { useWrite } from '@/lib/requests/write'
import { trackEvent } from '@/lib/telemetry'
import type { ReaderBook, ReaderPart } from './book'

/**
 * The runner's votes on whether the coach's text on each part was useful. This state outlives the parts, which come and
 * go on the page.
 */

export type Vote = 1 | 0 | -1
interface PartVote {
  /** The vote that the service has stored */
  stored: Vote
  /** The vote that was pressed last, while it is being sent; otherwise null */
  pressed: Vote | null
  presses: number
  note: string
}

export function useVotes({ title, parts }: ReaderBook) {
  const votes = parts.map(({ myVote }) =>
    reactive<PartVote>({ stored: myVote ?? 0, pressed: null, presses: 0, note: '' }),
  )
  const { write } = useWrite(
    (chapter: number | null, vote: Vote, reason: string | null) =>
      libraryApi.vote({ title, chapter, vote, reason }),
    { failed: '操作失败，请重试', parallel: true },
  )

  async function castVote({ index, chapter }: ReaderPart, value: Vote, reason: string | null = null) {
    const vote = votes[index]!
    const press = ++vote.presses
    vote.pressed = value
    vote.note = ''
    if (value && !reason)
      trackEvent('ai_shelf_action', { action: value === 1 ? 'vote_up' : 'vote_down', surface: 'reader' })
    const answer = await write(chapter, value, reason)
    if (answer) vote.stored = value
    // Only the last press decides what is shown.
    if (press !== vote.presses) return
    vote.pressed = null
    if (!answer || value !== -1) return
    if (answer.data?.rewriting) vote.note = '已有 3 人反馈无用，将重新生成'
    else vote.note = reason ? '已记录' : '已记录，满 3 人反馈无用将重写'
  }

  return {
    shownOn: ({ index }: ReaderPart) => votes[index]!.pressed ?? votes[index]!.stored,
    noteOn: ({ index }: ReaderPart) => votes[index]!.note,
    castVote,
  }
}
export const VOTES: InjectionKey<ReturnType<typeof useVotes>> = Symbol('votes')
