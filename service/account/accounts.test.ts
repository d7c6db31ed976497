/*
 * Tests accounts from registration to deletion through the service's HTTP interface. Each test
 * starts a service of its own, so changed passwords and deleted people don't reach the next one.
 * Clients made by `clientFor` act as one sample person, and two clients for the same person stand
 * for two devices. Most checks compare only the named fields of an answer: `msg` gives the reason
 * for a refusal, `status` and `code` the outcome.
 */
import { expect, test, vi } from 'vitest'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { SAMPLE_PASSWORD, sampleId } from '../people.ts'

/**
 * Named like the field in the request bodies, so that it can be passed in short form.
 */
const currentPassword = SAMPLE_PASSWORD

test('a new account needs valid details and an unused name and e-mail address, and exists only in its sample world', async () => {
  const service = await startOwnService()
  const shell = clientFor(service, 'stranger')
  const wanted = {
    name: 'xiaohe',
    password: 'long-enough',
    nickname: '小禾',
    email: 'xiaohe@strivon.example',
    gender: 'FEMALE',
    avatarUrl: '',
    verificationCode: '',
  }
  // Each change spoils one field of an otherwise valid request, so the message can only come from
  // that field. The password is one of seven characters, and the last two differ from the sample
  // runner's details in upper and lower case only.
  const refusals: [change: object, msg: string][] = [
    [{ name: ' ' }, 'invalid-request'],
    [{ password: '1234567' }, 'invalid-password'],
    [{ email: 'xiaohe@' }, 'invalid-email'],
    [{ gender: '' }, 'invalid-gender'],
    [{ name: 'Runner' }, 'name-duplicated'],
    [{ email: 'RUNNER@strivon.example' }, 'email-duplicated'],
  ]
  for (const [change, msg] of refusals) {
    expect(await shell('POST', '/user', { ...wanted, ...change })).toMatchObject({ msg })
  }
  // The same details succeed after six refusals, which also shows that no refused attempt has
  // taken the name or address.
  const { data } = await shell<{ id: number }>('POST', '/user', wanted)
  expect(data).toMatchObject({ nickname: '小禾', emailVerified: false })
  // Searches the whole answer as text, so the password is found under any field name.
  expect(JSON.stringify(data)).not.toContain('long-enough')
  expect(await shell('POST', '/user', wanted)).toMatchObject({ msg: 'name-duplicated' })
  expect(await shell('POST', '/login/name', { name: 'xiaohe', password: 'long-enough' })).toMatchObject({
    code: 200,
  })

  // A second service has its own sample world, so the id from the first one is unknown there.
  const elsewhere = clientFor(await startOwnService(), 'stranger')
  expect(await elsewhere('GET', `/user/${data.id}`)).toMatchObject({ status: 404, msg: 'user-not-found' })
})

test('people can change only their own record, and see only the public part of anybody else’s', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const me = `/user/${sampleId.runner}`
  const changed = { nickname: '林越', gender: '', timezone: 'Europe/Berlin' }
  // The request also tries to change `id` and `email`. It succeeds, but both keep their values, as
  // only the other fields are taken over. An empty gender is accepted here, unlike at
  // registration.
  expect(await runner('PUT', me, { ...changed, id: 7, email: 'a@b.cn' })).toMatchObject({
    data: { ...changed, id: sampleId.runner, email: 'runner@strivon.example' },
  })
  expect(await runner('PUT', me, { timezone: 'Mars/Olympus' })).toMatchObject({ msg: 'invalid-timezone' })

  const other = `/user/${sampleId.captain}`
  const { data } = await runner<object>('GET', other)
  expect(data).toMatchObject({ nickname: '周遥' })
  // `toMatchObject` ignores additional fields, so the absence of the address needs a check of its
  // own.
  expect(data).not.toHaveProperty('email')
  expect(await runner('PUT', other, { nickname: 'x' })).toMatchObject({ status: 402, msg: 'unauthorized' })
  expect(await runner('DELETE', other)).toMatchObject({ status: 402 })
})

test('an avatar is stored, and served only with its access key', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  // Only the declared type differs between uploads. The bytes 254 and 255 never occur in UTF-8, so
  // a detour through text would change them and fail the comparison below.
  const upload = (type: string) => {
    const form = new FormData()
    form.append('file', new File([new Uint8Array([0, 1, 254, 255])], 'me', { type }))
    return runner<{ avatarObject: { objectName: string; caseName: string; accessKey: string } }>(
      'POST',
      `/user/${sampleId.runner}/avatar`,
      form,
    )
  }
  expect(await upload('image/svg+xml')).toMatchObject({ msg: 'unsupported-image-format' })
  const { avatarObject } = (await upload('image/png')).data
  const query = `case_name=${avatarObject.caseName}&access_key=`
  // The object has to be found under its plain name and under the percent-encoded one.
  for (const name of [avatarObject.objectName, encodeURIComponent(avatarObject.objectName)]) {
    const picture = await fetch(`${service.url}/api/storage/${name}?${query}${avatarObject.accessKey}`)
    expect(picture.headers.get('content-type')).toContain('image/png')
    expect([...new Uint8Array(await picture.arrayBuffer())]).toEqual([0, 1, 254, 255])
    // A wrong key gets the same answer as an object that doesn't exist.
    expect((await fetch(`${service.url}/api/storage/${name}?${query}guess`)).status).toBe(404)
  }
})

test('after a runner has deleted their account, their links no longer work, and segments, discussions and friends still load for others', async () => {
  const service = await startOwnService()
  const [phone, tablet, captain] = [
    clientFor(service, 'runner'),
    clientFor(service, 'runner'),
    clientFor(service, 'captain'),
  ]
  const me = `/user/${sampleId.runner}`
  // The calendar feed and the shared conversation are created before the deletion, since their
  // links are tried afterwards. The sample runner needs at least one conversation for this.
  const { data: feed } = await phone<{ token: string }>('POST', '/schedule/calendar-feed')
  const { data: conversations } = await phone<{ id: number }[]>('GET', '/langchain/conversations')
  const share = `/shares/conversation/${conversations[0]!.id}`
  const { data: shared } = await phone<{ shareToken: string }>('POST', share)
  expect(await phone('DELETE', `${me}?userID=${sampleId.runner}`)).toMatchObject({ code: 200 })
  // The deletion came from the phone, so this shows that the session on the other device has
  // ended, too.
  expect(await tablet('GET', me)).toMatchObject({ status: 401 })
  expect(await captain('GET', me)).toMatchObject({ status: 404 })
  // The password is the right one, so the refusal can only be due to the missing account.
  expect(await captain('POST', '/login/name', { name: 'runner', password: currentPassword })).toMatchObject({
    msg: 'user-not-found',
  })
  // Covers lists in which the deleted runner may still be referred to.
  for (const path of [
    '/segments',
    '/segments/1/leaderboard?teamId=501',
    '/segments/feed?teamId=501',
    '/routes/race-courses',
    '/team/501/discussion/search?q=跑',
    '/team/501/discussion/messages',
    '/friends',
  ])
    expect([path, await captain('GET', path)]).toMatchObject([path, { code: 200 }])
  const friend = clientFor(service, 'member')
  // Success and an orderly refusal are both fine here, but not an internal error.
  expect(await friend('GET', `/direct-messages/${sampleId.runner}`)).not.toMatchObject({ code: 500 })
  expect(await captain('GET', `/calendar/${feed.token}.ics`)).toMatchObject({ status: 404 })
  expect(await captain('GET', `/share-links/${shared.shareToken}`)).toMatchObject({ msg: 'share-not-found' })
})

test('a runner who changes their password stays signed in on this device, and is signed out on every other', async () => {
  const service = await startOwnService()
  const [phone, tablet] = [clientFor(service, 'runner'), clientFor(service, 'runner')]
  expect(await phone('POST', '/user/password/verify', { password: 'wrong' })).toMatchObject({
    status: 401,
    msg: 'password-incorrect',
  })
  const change = { currentPassword, newPassword: 'another-password' }
  const { data } = await phone<{ token: string }>('POST', '/user/password/change', change)
  // Sends the new, correct password, so the refusal comes from the ended session and not from a
  // wrong password.
  expect(await tablet('POST', '/user/password/verify', { password: change.newPassword })).toMatchObject({
    msg: 'invalid-auth',
  })
  // Sent without the client, to use exactly the token that came with the password change: it has
  // to be valid together with the new password.
  const answer = await fetch(`${service.url}/api/user/password/verify`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${data.token}` },
    body: JSON.stringify({ password: change.newPassword }),
  })
  expect(await answer.json()).toMatchObject({ code: 200 })
})

test('a new e-mail address or QQ number that nobody else uses is accepted with the code that was sent to it', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const service = await startOwnService()
  const [runner, friend] = [clientFor(service, 'runner'), clientFor(service, 'friend')]
  // Reads the code that was sent to an address from the sample service, in place of a mailbox.
  const codeTo = async (address: string) => (await runner('GET', `/sample/code?to=${address}`)).data

  const newEmail = 'lin@strivon.example'
  const email = { currentPassword, newEmail }
  // The runner's own address and one that belongs to somebody else are refused when the code is
  // requested, before any change.
  for (const [address, msg] of [
    ['runner@strivon.example', 'email-unchanged'],
    ['friend@strivon.example', 'email-duplicated'],
  ]) {
    const answer = await runner('POST', '/user/email/change-code', { ...email, newEmail: address })
    expect(answer).toMatchObject({ msg })
  }
  await runner('POST', '/user/email/change-code', email)
  // The code is the one sent to the new address, so a correct code also makes that address
  // verified.
  expect(
    await runner('POST', '/user/email/change', { ...email, code: await codeTo(newEmail) }),
  ).toMatchObject({
    data: { email: newEmail, emailVerified: true },
  })

  const qq = { currentPassword, qqNumber: '1234567' }
  await runner('POST', '/user/qq/binding-code', qq)
  const bound = { qqNumber: '1234567', verified: true }
  // The code for a QQ number goes to the mailbox of that number, so it is looked up there.
  const code = await codeTo('1234567@qq.com')
  expect(await runner('POST', '/user/qq/binding', { ...qq, code })).toMatchObject({ data: bound })
  expect(await friend('POST', '/user/qq/binding-code', qq)).toMatchObject({ msg: 'qq-number-occupied' })
  await runner('POST', '/user/qq/unbind', { currentPassword })
  expect(await runner('GET', '/user/qq/binding')).toMatchObject({ data: { qqNumber: '', verified: false } })
  // The refusal is no longer that the number is occupied, so unbinding has released it. What
  // remains is the waiting time after a recent request for a code.
  expect(await friend('POST', '/user/qq/binding-code', qq)).toMatchObject({
    msg: 'verification-code-cooldown',
  })
})
