import { get, post, remove } from './requests'

/** Keys with which the runner's own scripts read the public API. */
export const publicApiKeyApi = {
  list: () => get('/public-api/keys'),
  create: (name: string, scopes: string[]) => post('/public-api/keys', { name, scopes }),
  revoke: (keyId: number) => remove(`/public-api/keys/${keyId}`),
}

/** The runner's own QQ bot. */
export const qqBotPersonalApi = {
  status: () => get('/user/qq-bot'),
  createCode: () => post('/user/qq-bot/binding-codes'),
  confirm: (attemptId: string) => post('/user/qq-bot/confirm', { attemptId }),
  unbind: () => remove('/user/qq-bot'),
}
