import { computed } from 'vue'
import { libraryUploadApi, type UploadedBook } from '@/lib/api/library-uploads'
import { useRead } from '@/lib/requests/read'

/** Books that the runner uploaded, and those that teammates share */

export const uploadsKey = ['library', 'uploads'] as const
export const uploadKey = (id: number) => [...uploadsKey, id] as const

const POLL_MS = 4000
const isProcessed = ({ status }: UploadedBook) => status !== 'PROCESSING'

/** While the service processes one of the runner's files, the list is read again every few seconds. */
export function useUploads() {
  const { data, error, refetch } = useRead(uploadsKey, libraryUploadApi.list, {
    mayBeNone: true,
    every: (list) => !(list?.mine ?? []).every(isProcessed) && POLL_MS,
  })
  return {
    isLoaded: computed(() => data.value !== undefined),
    mine: computed(() => data.value?.mine ?? []),
    shared: computed(() => data.value?.shared ?? []),
    error,
    refetch,
  }
}

// ---- The teams whose members may read an upload ----

export const teamIdsOf = ({ teams }: Pick<UploadedBook, 'teams'>): readonly number[] =>
  teams.map(({ id }) => id)

interface Readers {
  teamIds: readonly number[]
}
/** The teams that are stored now, changed only where the runner changed a tick */
export const mergeTeams = (typed: Readers, before: Readers, now: Readers): Readers => ({
  teamIds: [
    ...now.teamIds.filter((id) => typed.teamIds.includes(id) || !before.teamIds.includes(id)),
    ...typed.teamIds.filter((id) => !before.teamIds.includes(id) && !now.teamIds.includes(id)),
  ],
})

// ---- Files and texts ----

const LARGEST_MB = 30
export const isTooLarge = ({ size }: Blob) => size > LARGEST_MB * 2 ** 20

export const nameWithoutEnding = (fileName: string) => fileName.replace(/\.[^.]*$/, '')

const joined = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(' · ')
const namesOf = (teams: UploadedBook['teams']) => teams.map(({ name }) => name).join('、')

export const bylineOf = ({ author, chapterCount, uploader }: UploadedBook) =>
  joined(author, Boolean(chapterCount) && `${chapterCount} 章`, uploader && `${uploader} 上传`)

export function uploadStatusText(book: UploadedBook): string {
  if (book.status === 'PROCESSING') return '目录整理中'
  if (book.status === 'FAILED') return book.failReason || '文件无法读取'
  return joined(bylineOf(book), book.analysisStatus === 'READY' && 'AI 解析')
}

export function sharedWithText({ mine, teams }: UploadedBook): string {
  if (mine) return teams.length ? `分享给 ${namesOf(teams)}` : '仅自己可见'
  return teams.length ? `分享在 ${namesOf(teams)}` : ''
}
export const readersText = (book: UploadedBook) => {
  if (!book.mine) return sharedWithText(book)
  return book.teams.length ? `${sharedWithText(book)} 的成员` : '只有你能读'
}
