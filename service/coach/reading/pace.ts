import { numberIn } from '../../figures/words.ts'

const TENS = /([二三四五六七八九]?)十([一二三四五六七八九]?)(?=[吧呢啊就也行不好，。\s]*$)/g

/** 5 分半 in 五分半, which is a pace; 五分钟 stays. */
export const withDigits = (text: string): string =>
  text
    // 配速 430, 配速 4:30
    .replaceAll(/(配速?[^\d分]{0,2})([3-8])[:：]?([0-5]\d)(?![\d公米:：~～–-])/g, '$1$2分$3')
    .replaceAll(/[三四五六七八九](?=分(半|配|速|\d))/g, (digit) => String(numberIn(digit)))
    // 还是十八吧
    .replaceAll(
      TENS,
      (_, tens: string, ones: string) => `${tens ? numberIn(tens) : 1}${ones ? numberIn(ones) : 0}`,
    )

/** 热身多来两公里 */
export const WARMUP_MORE = /热身[^\d一两三]{0,3}([1-5一两三])公里/
