import { fetchTeamRecommends } from '@/lib/api/library'
import { useRead } from '@/lib/requests/read'
import { bookKeyOf, dataArrayOf } from '../teammate-recommendations'

/** What teammates recommend of a book of the library. All its chapters share one answer. */
export const useBookRecommends = (title: () => string, { when = true } = {}) =>
  useRead(
    () => ['library', 'recommended', title()],
    async () => {
      const answer = await fetchTeamRecommends(await bookKeyOf(title()))
      return { ...answer, data: dataArrayOf(answer) }
    },
    { when },
  )
