import { ref, type Ref } from 'vue'
import { isImageFile } from '@/lib/image-compression'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { RequestError, type FailureKind } from '@/lib/requests/request-error'
import type { Attachment } from './attachments'

/** Pictures for the next message: uploaded as soon as they are chosen. */

const LONGEST_SIDE = 1280
const SMALL_BYTES = 512 * 1024
const QUALITY = 0.85

const LOST: Partial<Record<FailureKind, string>> = {
  timeout: '网络太慢，图片没传完，请重试',
  network: '网络连不上，图片没传出去，请重试',
}

async function shrink(file: File, address: string): Promise<File> {
  const image = new Image()
  image.src = address
  await image.decode()
  const { naturalWidth: width, naturalHeight: height } = image
  const longest = Math.max(width, height)
  if (!longest || (longest <= LONGEST_SIDE && file.size <= SMALL_BYTES)) return file

  const scale = Math.min(1, LONGEST_SIDE / longest)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) return file
  // What is transparent would turn black.
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', QUALITY))
  if (!blob || blob.size >= file.size) return file
  return new File([blob], `${file.name.replace(/\.[^.]*$/, '') || 'image'}.jpg`, { type: 'image/jpeg' })
}

/** As it is where nothing is gained, or where this web view can't read it. */
async function prepareImageForUpload(file: File): Promise<File> {
  if (file.type === 'image/gif') return file
  const address = URL.createObjectURL(file)
  try {
    return await shrink(file, address)
  } catch {
    return file
  } finally {
    URL.revokeObjectURL(address)
  }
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
