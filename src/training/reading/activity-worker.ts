import { readAnswer } from '@/lib/requests/exchange'
import { isRecord } from '@/lib/checks'
import { setUserTimeZone } from '@/lib/time'
import { withTrack, type Activity } from './columns'

/** Parses an activity in a worker, because a long run would block the page. */

export interface AnswerToParse {
  text: Blob
  status: number
  headers: [name: string, value: string][]
  /** For watches that write local times without a zone */
  timeZone: string
}

const isActivity = (data: unknown): data is Activity => isRecord(data) && isRecord(data.trainResult)

async function parse({ text, timeZone, ...answered }: AnswerToParse) {
  setUserTimeZone(timeZone)
  const answer = await readAnswer(new Response(text, answered), 'json')
  const body = 'body' in answer && isRecord(answer.body) ? answer.body : {}
  if (isActivity(body.data)) body.data = withTrack(body.data)
  const columns = Object.values((body.data as Activity | undefined)?.track ?? {})
  const buffers = columns.flatMap((column) => (ArrayBuffer.isView(column) ? column.buffer : []))
  postMessage(answer, { transfer: [...new Set(buffers)] as ArrayBuffer[] })
}

addEventListener('message', ({ data }: MessageEvent<AnswerToParse>) => {
  // After null, the page parses the answer itself. It has functions that older browsers lack in workers.
  parse(data).catch(() => postMessage(null))
})
