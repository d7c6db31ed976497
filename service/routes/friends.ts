import { ok, refuse, type Routes } from '../answers.ts'
import { friendsOf, writeTo } from '../friends.ts'
import { personNamed } from '../people.ts'
import { userOf } from '../sessions.ts'

const routes: Routes = (api) => {
  api.get('/friends', (c) => ok(c, friendsOf(c.get('world'), userOf(c))))

  /** POST direct-message {from: 'friend', to: 'runner', text: '明早跑吗'}  writes to a friend */
  api.post('/sample/direct-message', async (c) => {
    const { from, to, text } = await c.req.json()
    const [writer, reader] = [from, to].map((name: string) => personNamed(c.get('world'), name))
    if (!writer || !reader) return refuse(c, 'user-not-found', 404)
    return ok(c, writeTo(c.get('world'), writer.id, reader.id, text))
  })
}

export default routes
