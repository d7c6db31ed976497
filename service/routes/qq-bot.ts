import {
  confirmQqBot,
  makeBindingCode,
  qqBotOf,
  receiveGroupMessage,
  unbindQqBot,
} from '../account/qq-bot.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/**
 * The link between the caller's QQ account and a team's QQ bot. For tests, this sends a message to a team's QQ group:
 *
 *   POST sample/qq-group  {words: '@Bot 绑定 12345678', qqNumber: '2837461', team: '江湾跑团'}
 */
const routes: Routes = (api) => {
  const path = '/user/qq-bot'
  api.get(path, (c) => ok(c, qqBotOf(c.get('world'), userIdOf(c))))
  api.post(`${path}/binding-codes`, (c) => {
    const made = makeBindingCode(c.get('world'), userIdOf(c))
    return typeof made === 'string' ? refuse(c, made) : ok(c, made)
  })
  api.post(`${path}/confirm`, async (c) => {
    const { attemptId } = await c.req.json()
    const fault = confirmQqBot(c.get('world'), userIdOf(c), attemptId)
    return fault ? refuse(c, fault) : ok(c, qqBotOf(c.get('world'), userIdOf(c)))
  })
  api.delete(path, (c) => ok(c, unbindQqBot(c.get('world'), userIdOf(c))))

  api.post('/sample/qq-group', async (c) => {
    const { words, qqNumber, team = '江湾跑团' } = await c.req.json()
    return ok(c, receiveGroupMessage(c.get('world'), qqNumber, team, words))
  })
}

export default routes
