import type { Delivery } from '@/lib/outbox'
import { useImportStore } from './import-store'

/** The list holds the files and tells what becomes of each; in the outbox lies only that they are to go. */
const delivery: Delivery<null, null> = {
  async send() {
    await useImportStore().deliver()
    return { code: 200, data: null }
  },
  onArrived: () => {},
  failed: '导入没提交上',
}
export default delivery
