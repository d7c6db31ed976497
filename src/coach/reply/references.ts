/** A picture without an address, a link to a bare word: what the coach meant there never came. */
export const leadsNowhere = (target: string, isPicture: boolean) =>
  isPicture ? !/^["']?(?:data:|https?:|\/)/i.test(target) : /^[a-z][\w-]*$/i.test(target)
