/*
 * Checks which host receives the vendor's code, by asking for the consent address and agreeing
 * directly, without opening the page. An unknown host gets the same receiver as none at all.
 */
import { expect, test } from 'vitest'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'

test.each([
  ['127.0.0.1', '127.0.0.1'],
  ['thief.example', '127.0.0.1'],
  [undefined, '127.0.0.1'],
])(
  'if the app asks for access to a watch account with webHost=%s, the vendor sends the code to %s',
  async (webHost, receiver) => {
    const service = await startOwnService()
    const runner = clientFor(service, 'runner')
    const query = webHost ? `?webHost=${webHost}` : ''
    const { data } = await runner<{ authUrl: string }>('GET', `/polar/oauth/url${query}`)
    const agreed = `${data.authUrl.replace('/authorize', '/answer')}&decision=agree`
    // Following the redirect would lose the `Location` header, which holds the receiver and the
    // code.
    const answer = await fetch(agreed, { redirect: 'manual' })
    const address = new URL(answer.headers.get('Location')!)
    expect([address.hostname, address.searchParams.has('code')]).toEqual([receiver, true])
  },
)
