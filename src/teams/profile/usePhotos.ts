import { reactive } from 'vue'
import { teamApi, teamKey } from '@/lib/api/team'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import type { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { useTeam } from '../useTeam'

/** A team's photos, and uploading new ones with the `useWrite` of the form around them */
export function usePhotos(useAdding: typeof useWrite) {
  const { teamId } = useTeam()
  const key = () => teamKey(teamId.value, 'photos')
  const { data, error, refetch } = useRead(key, () => teamApi.getTeamPhotos(teamId.value))
  const touches = () => [key()]
  const { write, isSending } = useAdding(
    (id: number, picture: File, description?: string) => teamApi.uploadTeamPhoto(id, picture, description),
    {
      failed: '上传失败',
      touches,
      known: () => data.value,
      async findSent([id, , sent], isNew) {
        // Without a description, a new photo could also be another manager's.
        if (!sent) return null
        const answer = unwrapEnvelope(await teamApi.getTeamPhotos(id))
        return answer.data.some((one) => isNew(one) && one.description === sent) && answer
      },
    },
  )
  return {
    photos: data,
    error,
    refetch: () => void refetch(),
    touches,
    /** Ids of photos whose picture can't be loaded */
    broken: reactive(new Set<number>()),
    isAdding: isSending,
    async add([picture]: File[], description = '') {
      const answer = await write(teamId.value, picture!, description.trim() || undefined)
      if (answer) toast.success('上传成功')
      return answer !== null
    },
  }
}
