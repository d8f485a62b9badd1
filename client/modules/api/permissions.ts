import type { AppKey } from '@contract/apps'

/** Each right in a chain needs the one before it. So the rights after a changed one are removed. */
export const withChainKey = (granted: string[], key: string, on: boolean, chain: readonly string[]) => {
  const later = chain.slice(chain.indexOf(key) + 1)
  return [...granted.filter(other => other !== key && !later.includes(other)), ...(on ? [key] : [])]
}

export interface AppLimits {
  appsWhiteList?: AppKey[]
  appsBlackList?: AppKey[]
}

export const isWithin = ({ appsWhiteList: only, appsBlackList: not }: AppLimits, app: string) =>
  only ? only.includes(app as AppKey) : !not?.includes(app as AppKey)
