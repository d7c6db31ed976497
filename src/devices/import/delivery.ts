import type { OutboxDelivery } from '@/lib/outbox'
import { useImportStore } from './import-store'
import { answerWith } from '@/lib/requests/envelope'

/** The outbox only knows that an import has to be sent; its files and their results are in the import store. */
const delivery: OutboxDelivery<null, null> = {
  async send() {
    await useImportStore().deliver()
    return answerWith(null)
  },
  onArrived: () => {},
  failed: '导入没提交上',
}
export default delivery
