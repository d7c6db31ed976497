import { openMiniProgramSavePage } from '../host/native'
import { toast } from '../toast'
import { businessCodeOf, toEnvelope, unwrapEnvelope } from '../requests/envelope'
import { upload } from '../requests/requests'

/** Stores a file for the mini-program's save page, which finds it by the returned id. */
async function store(file: Blob, name: string): Promise<string> {
  const form = new FormData()
  form.append('file', file.type ? file : new Blob([file], { type: 'application/octet-stream' }), name)
  const answer = toEnvelope<{ id: string | number }>(await upload('/mini-program/files', form))
  const { id } = unwrapEnvelope(answer).data ?? {}
  if (!id) throw new Error('mini-program-file-failed')
  return String(id)
}

/** Uploads a file and opens the mini-program's save page for it. If either fails, a toast says so. */
export async function saveFileInMiniProgram(file: Blob, name: string): Promise<boolean> {
  let id: string
  try {
    id = await store(file, name)
  } catch (error) {
    const isTooLarge = businessCodeOf(error) === 'mini-program-file-too-large'
    toast.error(isTooLarge ? '文件太大（超过 15MB），小程序里存不了' : '准备文件失败，请稍后再试')
    return false
  }
  const isOpened = await openMiniProgramSavePage({
    id,
    name,
    kind: file.type.startsWith('image/') ? 'image' : 'file',
  })
  if (!isOpened) toast.error('打不开小程序的保存页，请稍后再试')
  return isOpened
}
