import { readAnswer } from '@/lib/requests/exchange'
import { isRecord } from '@/lib/checks'
import { setUserTimeZone } from '@/lib/time'
import { inColumns, type Activity } from './columns'

/** Reads an activity beside the page, which a long run would hold up for half a second. */

export interface Order {
  text: Blob
  status: number
  headers: [name: string, value: string][]
  /** Some watches write their clock's time. */
  timeZone: string
}

const isActivity = (data: unknown): data is Activity => isRecord(data) && isRecord(data.trainResult)

addEventListener('message', async ({ data: { text, timeZone, ...answered } }: MessageEvent<Order>) => {
  setUserTimeZone(timeZone)
  const answer = await readAnswer(new Response(text, answered), 'json')
  const body = 'body' in answer && isRecord(answer.body) ? answer.body : {}
  if (isActivity(body.data)) body.data = inColumns(body.data)
  const columns = Object.values((body.data as Activity | undefined)?.track ?? {})
  const buffers = columns.flatMap((column) => (ArrayBuffer.isView(column) ? column.buffer : []))
  postMessage(answer, { transfer: [...new Set(buffers)] as ArrayBuffer[] })
})
