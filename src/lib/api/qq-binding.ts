import { get, post } from '../requests/requests'

/** The account's QQ number, which counts as bound once it is `verified` */
export interface QqBinding {
  qqNumber: string
  verified: boolean
}

export const qqBindingKey = ['qq-binding']

export const qqBindingApi = {
  status: () => get<QqBinding>('/user/qq/binding'),
  /** The code goes to the number's QQ mailbox. */
  sendCode: (currentPassword: string, qqNumber: string) =>
    post('/user/qq/binding-code', { currentPassword, qqNumber }),
  bind: (currentPassword: string, qqNumber: string, code: string) =>
    post<QqBinding>('/user/qq/binding', { currentPassword, qqNumber, code }),
  unbind: (currentPassword: string) => post<QqBinding>('/user/qq/unbind', { currentPassword }),
}
