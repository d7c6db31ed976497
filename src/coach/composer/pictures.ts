import { ref, type Ref } from 'vue'
import { isImageFile, shrinkPicture } from '@/lib/image-compression'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { RequestError, type FailureKind } from '@/lib/requests/request-error'
import type { Attachment } from './attachments'

/** Pictures for the next message: uploaded as soon as they are chosen. */

const SMALLER = { longestSide: 1280, qualities: [0.85], fineBytes: 512 * 1024 }

const LOST: Partial<Record<FailureKind, string>> = {
  timeout: '网络太慢，图片没传完，请重试',
  network: '网络连不上，图片没传出去，请重试',
}

/** As it is where nothing is gained, or where this web view can't read it. */
async function prepareImageForUpload(file: File): Promise<File> {
  if (file.type === 'image/gif') return file
  const small = await shrinkPicture(file, SMALLER).catch(() => null)
  return small && small.size < file.size ? small : file
}

interface Options {
  /** Those that wait for the next message */
  images: Readonly<Ref<readonly Attachment[]>>
  most: number
  texts?: ErrorTexts
  /** Gives what takes one file; null where a conversation could not be begun, which is told elsewhere. */
  open: () => Promise<((file: File) => Promise<unknown>) | null>
  remove: (imageId: number) => unknown
}

export function usePictures({ images, most, texts, open, remove }: Options) {
  const isUploading = ref(false)
  const problem = ref('')

  async function upload(files: readonly File[]) {
    const take = await open()
    if (!take) return ''
    const room = Math.max(0, most - images.value.length)
    for (const file of files.slice(0, room)) {
      if (!isImageFile(file)) return '只能发图片'
      await take(await prepareImageForUpload(file))
    }
    const left = files.length - room
    return left > 0 ? `最多发 ${most} 张图，已略过 ${left} 张` : ''
  }

  /** One after the other; the first that fails is the last. */
  async function add(files: readonly File[]) {
    if (isUploading.value || !files.length) return
    problem.value = ''
    isUploading.value = true
    try {
      problem.value = await upload(files)
    } catch (failure) {
      const lost = failure instanceof RequestError && LOST[failure.kind]
      problem.value = lost || resolveErrorText(failure, '图片上传失败，请重试', texts)
    } finally {
      isUploading.value = false
    }
  }
  return { images, isUploading, problem, add, remove }
}
export type Pictures = ReturnType<typeof usePictures>
