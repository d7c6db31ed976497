/*
 * Sends requests as different people and checks what each may do with the uploaded books of the
 * sample world. Access is judged anew on each request, from the book's teams and their present
 * members, so the tests change one of these at a time and ask again. Each test starts a service
 * for itself, since it changes the books or their sharing.
 */
import { expect, test } from 'vitest'
import type { UploadDetail, UploadList } from '../../../src/lib/api/library-uploads.ts'
import { startOwnService } from '../../../tests/support/own-service.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { teams } from '../../teams/teams.ts'

/**
 * The second sample book is shared with this team from the start, the first with none.
 */
const TEAM = 501

test('others can read an uploaded book only while its owner shares it with their team', async () => {
  const service = await startOwnService()
  const [owner, mate, stranger] = (['runner', 'ouyang', 'stranger'] as const).map((who) =>
    clientFor(service, who),
  )
  const one = '/library/uploads/1'
  const quote = '要是回家连楼梯都不想爬'
  // Tries four ways to the book and gives `ok` or the error for each, in the order of the calls,
  // whichever answer comes first.
  const outcomesFor = (call: typeof owner) =>
    Promise.all([
      call!('GET', one),
      call!('GET', `${one}/chapter?index=1`),
      call!('POST', '/library/progress', { uploadId: 1, chapter: 1, anchor: '0', percent: 20 }),
      call!('POST', '/reading/explain', { uploadId: 1, chapter: 0, part: 'text', quote }),
    ]).then((answers) => answers.map(({ code, msg }) => (code === 200 ? 'ok' : msg)))
  const nothing = ['upload-not-found', 'upload-not-found', 'upload-not-found', 'reading-passage-not-found']
  const listed = async () =>
    (await mate!<UploadList>('GET', '/library/uploads')).data.shared!.map(({ id }) => id)

  expect(await outcomesFor(mate)).toEqual(nothing)
  // One team that the owner doesn't belong to is enough for a refusal, although 501 alone is
  // accepted next.
  expect((await owner!('PUT', `${one}/teams`, { teamIds: [TEAM, 999] })).msg).toBe('not-team-member')
  await owner!('PUT', `${one}/teams`, { teamIds: [TEAM] })
  // The fourth answer, the explanation, isn't compared here.
  expect((await outcomesFor(mate)).slice(0, 3)).toEqual(['ok', 'ok', 'ok'])
  expect(await outcomesFor(stranger)).toEqual(nothing)
  expect(await listed()).toContain(1)
  // A teammate may read the book, but not change it.
  expect((await mate!('PUT', `${one}/teams`, { teamIds: [] })).msg).toBe('upload-not-found')
  expect((await mate!('POST', `${one}/pages/2/recognize`)).msg).toBe('upload-not-found')

  const team = teams(service.world).find(({ id }) => id === TEAM)!
  // The book's `teamIds` still contain 501; the lost membership alone ends the access.
  team.members.delete(1001)
  expect(await outcomesFor(mate)).toEqual(nothing)
  // Restored first, so that the next refusal can only come from the emptied `teamIds`.
  team.members.set(1001, 'MEMBER')
  await owner!('PUT', `${one}/teams`, { teamIds: [] })
  expect(await outcomesFor(mate)).toEqual(nothing)
  expect(await listed()).not.toContain(1)
})

test('an uploaded book on the reading desk is available only as long as the runner can read it', async () => {
  const service = await startOwnService()
  const [owner, mate] = [clientFor(service, 'captain'), clientFor(service, 'runner')]
  const { data: chat } = await mate<{ id: number }>('POST', '/langchain/conversations', {})
  const desk = `/langchain/conversations/${chat.id}/sources`
  await mate('POST', desk, { sourceKind: 'UPLOAD', uploadId: 2, chapterIndex: 1, enabled: true })
  const onDesk = async () => (await mate('GET', desk)).data
  expect(await onDesk()).toMatchObject([{ sourceKind: 'UPLOAD', title: '江湾冬训手册', available: true }])
  // Removing the book doesn't take it off the desk: the source stays listed, but is no longer
  // available.
  await owner('POST', '/library/uploads/2/remove')
  expect(await onDesk()).toMatchObject([{ available: false }])
})

test('a scanned page no longer counts as missing once its text has been recognised', async () => {
  const owner = clientFor(await startOwnService(), 'runner')
  const missing = async () => (await owner<UploadDetail>('GET', '/library/uploads/1')).data.book.missingPages
  const before = await missing()
  // Page 3 has to be one that isn't recognised yet. In the sample only page 1 is, so of six pages
  // five are missing before and four after; recognising page 1 again would leave the count as it
  // was.
  const { data } = await owner<{ text: string }>('POST', '/library/uploads/1/pages/3/recognize')
  expect(data.text).toContain('| 二 | 慢跑四十分钟 |')
  expect(await missing()).toBe(before! - 1)
})
