import { computed, shallowReactive, type Ref } from 'vue'
import { isImageFile, shrinkPicture } from '@/lib/image-compression'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { RequestError, type FailureKind } from '@/lib/requests/request-error'
import type { Attachment } from './attachments'

/** Pictures for the next message, which are uploaded before it is sent */

const SMALLER = { longestSide: 1280, qualities: [0.85], fineBytes: 512 * 1024 }

const LOST: Partial<Record<FailureKind, string>> = {
  timeout: '网络太慢，图片没传完，请重试',
  network: '网络连不上，图片没传出去，请重试',
}

/** Returns the original if it is a GIF, if shrinking it gains nothing, or if the browser can't read it. */
async function prepareImageForUpload(file: File): Promise<File> {
  if (file.type === 'image/gif') return file
  const small = await shrinkPicture(file, SMALLER).catch(() => null)
  return small && small.size < file.size ? small : file
}

interface Conversation {
  /** Uploaded for the conversation's next message */
  images: () => readonly Attachment[]
  upload: (file: File) => Promise<unknown>
  isShown: () => boolean
}

interface Upload {
  /** Undefined until `open` has resolved */
  conversation?: Conversation | null
  /** What the runner is told, or an empty string; undefined while the upload runs. */
  problem?: string
}

interface Options {
  /** The pictures for the conversation on the screen */
  images: Readonly<Ref<readonly Attachment[]>>
  most: number
  texts?: ErrorTexts
  /** The conversation for the pictures, begun if necessary; null if that failed, which is reported elsewhere */
  open: () => Promise<Conversation | null>
  remove: (imageId: number) => unknown
}

export function usePictures({ images, most, texts, open, remove }: Options) {
  const uploads = shallowReactive(new Set<Upload>())
  const shown = computed(() => [...uploads].filter(({ conversation }) => conversation?.isShown() ?? true))
  const isUploading = computed(() => shown.value.some((upload) => upload.problem === undefined))
  const problem = computed(() => shown.value.find((upload) => upload.problem)?.problem ?? '')
  let last = Promise.resolve('')

  function clearProblem() {
    for (const upload of shown.value) if (upload.problem !== undefined) uploads.delete(upload)
  }

  /** Uploads one file after the other until one fails. Returns the message for the runner, empty if there is none. */
  async function upload(files: readonly File[], opened: Promise<Conversation | null>): Promise<string> {
    try {
      const conversation = await opened
      if (!conversation) return ''
      const room = Math.max(0, most - conversation.images().length)
      for (const file of files.slice(0, room)) {
        if (!isImageFile(file)) return '只能发图片'
        await conversation.upload(await prepareImageForUpload(file))
      }
      const skipped = files.length - room
      return skipped > 0 ? `最多发 ${most} 张图，已略过 ${skipped} 张` : ''
    } catch (failure) {
      const lost = failure instanceof RequestError && LOST[failure.kind]
      return lost || resolveErrorText(failure, '图片上传失败，请重试', texts)
    }
  }

  /** Files that are added during an upload wait for it, and still go to the conversation in which they were added. */
  async function add(files: readonly File[]) {
    if (!files.length) return
    clearProblem()
    const opened = open()
    const current = shallowReactive<Upload>({})
    void opened.then((conversation) => (current.conversation = conversation))
    uploads.add(current)
    last = last.then(() => upload(files, opened))
    current.problem = await last
  }
  return { images, isUploading, problem, clearProblem, add, remove }
}
export type Pictures = ReturnType<typeof usePictures>
