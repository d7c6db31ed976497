import { chatApi } from '@/lib/api/coach'
import { answerWith, unwrapEnvelope } from '@/lib/requests/envelope'
import type { MentionDirectory } from './useAiMentionPicker'

/** The people to mention in a team's discussion. For direct messages, `teamId` is null and the list is empty. */
export const teamMentionDirectory = (teamId: number | null): MentionDirectory => ({
  title: '@ 谁',
  label: '@ 谁',
  key: ['mentions', teamId],
  async load() {
    if (teamId === null) return answerWith([])
    const answer = unwrapEnvelope(await chatApi.getMentionDirectory())
    return { ...answer, data: answer.data.filter((team) => team.teamId === teamId) }
  },
})
