import { backgroundOptions, download, get, post, put, upload, wrapInEnvelope } from '../requests/requests'
import { readRecord } from './forms'
import type { BookProgress } from './library'

/** Books that runners have uploaded: private, or shared with teams */

export interface UploadedBook {
  id: number
  title: string
  author: string
  fileName?: string | null
  chapterCount?: number | null
  uploader?: string | null
  mine: boolean
  /** Which of the viewer's teams may read the book; if there are none, only the uploader may. */
  teams: { id: number; name: string }[]
  status: 'PROCESSING' | 'READY' | 'FAILED'
  failReason?: string | null
  analysisStatus?: 'NONE' | 'WRITING' | 'READY' | 'FAILED' | null
  /** Why the analysis failed */
  analysisNote?: string | null
  /** How many scanned pages haven't been recognised yet */
  missingPages?: number | null
}

export interface UploadChapter {
  /** From 0 */
  index: number
  title: string
  analyzed: boolean
  chars?: number | null
  /** The number of scanned pages */
  pageCount?: number | null
}

export interface UploadDetail {
  book: UploadedBook
  chapters: UploadChapter[]
  progress?: BookProgress | null
  /** What the coach wrote about the whole book */
  overview?: string | null
}

export interface UploadChapterText {
  text?: string | null
  analysis?: string | null
  /** The scanned pages whose text was recognised */
  pages?: { page: number; text: string }[] | null
}

export interface UploadList {
  mine: UploadedBook[]
  shared: UploadedBook[]
}

export interface BookUploadPayload {
  title: string
  author: string
  teamIds: readonly number[]
}

const BOOK = { teams: [] } as const
const LONG = { timeout: 120_000 }
const one = (id: number) => `/library/uploads/${id}`

export const libraryUploadApi = {
  list: () =>
    readRecord<UploadList | null>(wrapInEnvelope(get('/library/uploads')), { mine: [BOOK], shared: [BOOK] }),
  upload(file: File, { title, author, teamIds }: BookUploadPayload, onProgress?: (share: number) => unknown) {
    const form = new FormData()
    form.append('file', file, file.name)
    if (title) form.append('title', title)
    if (author) form.append('author', author)
    for (const id of teamIds) form.append('teamIds', String(id))
    return upload('/library/uploads', form, { ...LONG, onProgress })
  },
  detail: (id: number) =>
    readRecord<UploadDetail | null>(wrapInEnvelope(get(one(id), backgroundOptions)), {
      book: BOOK,
      chapters: [],
    }),
  /** A chapter may be as long as the whole file, so the request has a long timeout. */
  chapter: (id: number, index: number) =>
    wrapInEnvelope<UploadChapterText | null>(get(`${one(id)}/chapter`, { params: { index }, ...LONG })),
  pageImage: (id: number, page: number) => download(`${one(id)}/pages/${page}`, backgroundOptions),
  recognizePage: (id: number, page: number) =>
    wrapInEnvelope<{ text?: string | null } | null>(
      post(`${one(id)}/pages/${page}/recognize`, undefined, LONG),
    ),
  setTeams: (id: number, teamIds: readonly number[]) => wrapInEnvelope(put(`${one(id)}/teams`, { teamIds })),
  remove: (id: number) => wrapInEnvelope(post(`${one(id)}/remove`)),
  analyze: (id: number) => wrapInEnvelope(post(`${one(id)}/analyze`)),
}
