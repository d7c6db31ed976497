/*
 * Uploads chosen pictures to a conversation and keeps them in its outbox until the question is
 * sent. `addImages` makes sure that there is a conversation, then passes the files one by one to
 * `attach`, which shrinks, uploads and records them. The list lives in the shared outbox of
 * `useCoachTurns`, whereas `isUploading` and `problem` belong to this use alone. `isUploading`
 * also serves as a lock against a second batch.
 */
import { computed, ref, type Ref } from 'vue'
import { chatApi } from '@/lib/api/chat'
import { RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { RequestError, type FailureKind } from '@/lib/requests/request-error'
import { isImageFile } from '@/lib/image-compression'
import { attachmentsOf } from './records'
import { useCoachTurns } from './turns'

/** Pictures for the next question: uploaded as soon as they are chosen. */

const LONGEST_SIDE = 1280
const SMALL_BYTES = 512 * 1024
const QUALITY = 0.85
/**
 * Counts the pictures already waiting in the outbox too.
 */
const MOST_IMAGES = 4

const TEXTS: ErrorTexts = {
  'unsupported-media-type': '只支持 PNG、JPG、WebP、GIF 图片',
  'unsupported-image-format': '图片无法打开，请换一张',
  'attachment-too-large': '图片太大了，请换小图',
  'too-many-pending-attachments': '待发的图片满了，请先发送或删除；2 小时后自动释放名额',
  'vision-model-unavailable': '当前没有可用的看图模型',
  'conversation-not-found': '对话已不存在，请新建后再发',
  'attachments-unavailable': '暂无法发图，请稍后再试',
  '413': '图片太大了，请换小图',
}

const LOST: Partial<Record<FailureKind, string>> = {
  timeout: '网络太慢，图片没传完，请重试',
  network: '网络连不上，图片没传出去，请重试',
}
/**
 * Failure kinds without an entry in `LOST` fall through to the texts by code.
 */
const problemOf = (failure: unknown) =>
  (failure instanceof RequestError && LOST[failure.kind]) ||
  resolveErrorText(failure, '图片上传失败，请重试', TEXTS)

/**
 * A picture of 4000×3000 is scaled by 0.32 to 1280×960. One of 1000×800 with 2 MB keeps its size
 * and is just encoded again as JPEG.
 */
async function shrink(file: File, address: string): Promise<File> {
  const image = new Image()
  image.src = address
  await image.decode()
  const { naturalWidth: width, naturalHeight: height } = image
  const longest = Math.max(width, height)
  if (!longest || (longest <= LONGEST_SIDE && file.size <= SMALL_BYTES)) return file

  const scale = Math.min(1, LONGEST_SIDE / longest)
  const canvas = document.createElement('canvas')
  // A very thin picture could round to 0, and an empty canvas yields no blob.
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) return file
  // What is transparent would turn black.
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', QUALITY))
  // Encoding again can make a file larger; then the original is kept.
  if (!blob || blob.size >= file.size) return file
  // `photo.png` becomes `photo.jpg`; a bare `.png` leaves no name and becomes `image.jpg`.
  return new File([blob], `${file.name.replace(/\.[^.]*$/, '') || 'image'}.jpg`, { type: 'image/jpeg' })
}

/** As it is where nothing is gained, or where this web view can't read it. */
async function prepareImageForUpload(file: File): Promise<File> {
  // A canvas would keep a single frame of an animation.
  if (file.type === 'image/gif') return file
  const address = URL.createObjectURL(file)
  try {
    // Without `await`, the address would be revoked before the picture is decoded, and a rejection
    // would bypass the `catch`.
    return await shrink(file, address)
  } catch {
    return file
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** `ensureChat` begins a conversation where there is none yet. */
export function useChatImages(chatId: Ref<number | null>, ensureChat: () => Promise<number | null>) {
  const turns = useCoachTurns()
  const isUploading = ref(false)
  const problem = ref('')
  const images = computed(() => (chatId.value === null ? [] : turns.outboxOf(chatId.value).images))

  async function attach(id: number, file: File) {
    const { data } = unwrapEnvelope(await chatApi.uploadChatAttachment(id, await prepareImageForUpload(file)))
    const uploaded = attachmentsOf([data])
    if (!uploaded.length) throw new RefusedError('upload-failed')
    // The update works on the outbox as it is after the upload, so a picture removed meanwhile
    // stays removed.
    turns.change(id, (box) => ({ ...box, images: [...box.images, ...uploaded] }))
  }

  /** One after the other; the first that fails is the last. */
  async function addImages(files: readonly File[]) {
    if (isUploading.value || !files.length) return
    problem.value = ''
    isUploading.value = true
    try {
      const id = await ensureChat()
      if (id === null) return
      // With three waiting and three chosen, `room` is 1: one is uploaded, and `left` reports 2 as
      // skipped.
      const room = Math.max(0, MOST_IMAGES - turns.outboxOf(id).images.length)
      for (const file of files.slice(0, room)) {
        // Ends the batch, but pictures uploaded before this one stay in the outbox.
        if (!isImageFile(file)) {
          problem.value = '只能发图片'
          return
        }
        await attach(id, file)
      }
      const left = files.length - room
      if (left > 0) problem.value = `最多发 ${MOST_IMAGES} 张图，已略过 ${left} 张`
    } catch (failure) {
      problem.value = problemOf(failure)
    } finally {
      isUploading.value = false
    }
  }

  function removeImage(imageId: number) {
    const id = chatId.value
    if (id === null) return
    turns.change(id, (box) => ({ ...box, images: box.images.filter((image) => image.id !== imageId) }))
    // Two hours later the service forgets it by itself.
    chatApi.discardChatAttachment(id, imageId).catch(() => {})
  }

  return { images, isUploading, problem, addImages, removeImage }
}
