import type { ReadingMark } from '../../src/lib/api/reading.ts'
import { oneOf, trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { addMark, marksIn, removeMark } from '../library/marks.ts'
import { userOf } from '../sessions.ts'

const MOST_TARGETS = 300
const LONGEST_QUOTE = 2000

/** What a runner marks while reading; nobody else ever sees it. */
const routes: Routes = (api) => {
  const marksOf = (c: ServiceContext, target: string) =>
    marksIn(c.get('world'), userOf(c), target).map((mark) => ({ ...mark, target }))

  api.get('/reading/marks', (c) => ok(c, marksOf(c, c.req.query('target') ?? '')))
  api.post('/reading/marks/batch', async (c) => {
    const { targets = [] } = await c.req.json<{ targets?: string[] }>()
    return ok(
      c,
      targets.slice(0, MOST_TARGETS).flatMap((target) => marksOf(c, target)),
    )
  })

  const markSent = async (c: ServiceContext) => {
    const sent = await c.req.json()
    const kind = oneOf(['HIGHLIGHT', 'BOLD', 'EXPLAIN'] as const, sent.kind)
    const [target, quote] = [trimmedText(sent.target), trimmedText(sent.quote)]
    return kind && target && quote && quote.length <= LONGEST_QUOTE ? { target, mark: { kind, quote } } : null
  }
  const onMark =
    (change: (c: ServiceContext, target: string, mark: ReadingMark) => unknown) =>
    async (c: ServiceContext) => {
      const sent = await markSent(c)
      return sent ? ok(c, change(c, sent.target, sent.mark) ?? null) : refuse(c, 'reading-mark-invalid')
    }
  api.post(
    '/reading/marks',
    // An explanation comes from the coach alone.
    onMark((c, target, mark) => mark.kind !== 'EXPLAIN' && addMark(c.get('world'), userOf(c), target, mark)),
  )
  api.post(
    '/reading/marks/remove',
    onMark((c, target, mark) => removeMark(c.get('world'), userOf(c), target, mark)),
  )
}

export default routes
