/** A picture without a usable address, or a link to a bare word: the coach refers to something that he never sent. */
export const leadsNowhere = (target: string, isPicture: boolean) =>
  isPicture ? !/^["']?(?:data:|https?:|\/)/i.test(target) : /^[a-z][\w-]*$/i.test(target)
