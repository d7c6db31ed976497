/*
 * Reads a team's tags while they are wanted, and saves or removes them. Both writes name the key
 * of that read as what they touch, and both can check against the service's own list whether they
 * took effect.
 */
import { computed, ref, type Ref } from 'vue'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { teamApi } from '@/lib/api/team'
import { isRemovedFrom, useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'

/** A tag is a named group of members that can be chosen with one press. */
export function useParticipantTags(teamId: number, isWanted: Ref<boolean>) {
  const key = ['team', teamId, 'participant-tags']
  const { data } = useRead(key, () => teamApi.getParticipantTags(teamId), { when: isWanted })
  const saving = useWrite(teamApi.createParticipantTag, {
    failed: '标签名已存在',
    needsRecord: true,
    touches: () => [key],
    known: () => data.value,
    // The name alone doesn't prove that this request made the tag, so the tag must also be new
    // compared with those known before.
    async findSent([, sent], isNew) {
      const answer = unwrapEnvelope(await teamApi.getParticipantTags(teamId))
      const saved = answer.data.find((tag) => tag.name === sent.name && isNew(tag))
      return saved && { ...answer, data: saved }
    },
  })
  const removing = useWrite(teamApi.deleteParticipantTag, {
    failed: '标签没删掉，请重试',
    isDone: ([, tagId]) => isRemovedFrom(() => teamApi.getParticipantTags(teamId))([tagId]),
    touches: () => [key],
  })

  const name = ref('')
  // Resolves to false for a blank name or a failed write; the name then stays in the field for
  // another try.
  async function save(userIds: readonly number[]): Promise<boolean> {
    const tag = { name: name.value.trim(), userIds: [...userIds] }
    if (!tag.name || !(await saving.write(teamId, tag))) return false
    name.value = ''
    toast.success('标签已保存')
    return true
  }

  return {
    tags: computed(() => data.value ?? []),
    name,
    save,
    isSaving: saving.isSending,
    remove: removing.write,
  }
}
