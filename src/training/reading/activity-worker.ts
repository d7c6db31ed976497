import { exchange, type Parcel } from '@/lib/requests/exchange'
import { isRecord } from '@/lib/checks'
import { setUserTimeZone } from '@/lib/time'
import { inColumns, type Activity } from './columns'

/** Fetches an activity beside the page, which a long run would hold up for half a second. */

export interface Order {
  parcel: Parcel
  /** Some watches write their clock's time. */
  timeZone: string
}

const isActivity = (data: unknown): data is Activity => isRecord(data) && isRecord(data.trainResult)

addEventListener('message', async ({ data: { parcel, timeZone } }: MessageEvent<Order>) => {
  setUserTimeZone(timeZone)
  const answer = await exchange(parcel, new AbortController().signal)
  const body = 'body' in answer && isRecord(answer.body) ? answer.body : {}
  if (isActivity(body.data)) body.data = inColumns(body.data)
  const columns = Object.values((body.data as Activity | undefined)?.track ?? {})
  const buffers = columns.flatMap((column) => (ArrayBuffer.isView(column) ? column.buffer : []))
  postMessage(answer, { transfer: [...new Set(buffers)] as ArrayBuffer[] })
})
