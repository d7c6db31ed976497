import { bookKeyOf } from '../book-key'
import { fetchTeamRecommends } from '@/lib/api/library'
import { useRead } from '@/lib/requests/read'
import { dataArrayOf } from '../teammate-recommendations'

/** Teammates' recommendations of a library book, read once for all its chapters */
export const useBookRecommends = (title: () => string, { when = true } = {}) =>
  useRead(
    () => ['library', 'recommended', title()],
    async () => {
      const answer = await fetchTeamRecommends(await bookKeyOf(title()))
      return { ...answer, data: dataArrayOf(answer) }
    },
    { when },
  )
