import { get, post, remove } from '../requests/requests'
import { readList } from './forms'

export type ApiScope = 'user:read' | 'team:read'

export interface PublicApiKey {
  id: number
  name: string
  /** How the key begins: the rest is known only to whoever copied it. */
  keyPrefix: string
  scopes: ApiScope[]
  /** False once it was revoked */
  active: boolean
  createdAt?: string | null
}

export const apiKeysKey = ['public-api-keys']
/** The header in which scripts send their key */
export const ACCESS_KEY_HEADER = 'X-KLVR-Access-Key'

/** Keys with which the runner's own scripts read the public API. */
export const publicApiKeyApi = {
  list: () => readList<PublicApiKey>(get('/public-api/keys'), { scopes: [] }),
  /** The only answer that holds the key itself */
  create: (name: string, scopes: ApiScope[]) => post<{ key: string }>('/public-api/keys', { name, scopes }),
  revoke: (keyId: number) => remove(`/public-api/keys/${keyId}`),
}

/** The runner's QQ account, from which the bot in a team's QQ group accepts training */
export interface QqBotBinding {
  enabled: boolean
  status: 'UNBOUND' | 'PENDING_CONFIRMATION' | 'BOUND'
  /** A masked number, by which the runner recognises the QQ account */
  identityHint?: string | null
  /** The team in whose group the code was sent */
  teamName?: string | null
  /** Set while a QQ account waits for the runner's confirmation */
  attemptId?: string | null
}

export interface QqBotCode {
  /** To be sent in the team's group exactly like this */
  bindCommand: string
  expiresAt: string
}

export const qqBotKey = ['qq-bot']

export const qqBotPersonalApi = {
  status: () => get<QqBotBinding>('/user/qq-bot'),
  createCode: () => post<QqBotCode>('/user/qq-bot/binding-codes'),
  confirm: (attemptId: string) => post<QqBotBinding>('/user/qq-bot/confirm', { attemptId }),
  unbind: () => remove('/user/qq-bot'),
}
