import { toEnvelope } from '../envelope'
import { upload } from './requests'

export const miniProgramFileApi = {
  /** Stores a file where the mini-program's save page finds it by the id in the answer. */
  async upload(data: Blob, fileName: string) {
    const form = new FormData()
    form.append('file', data.type ? data : new Blob([data], { type: 'application/octet-stream' }), fileName)
    return toEnvelope<{ id: string | number }>(await upload('/mini-program/files', form))
  },
}
