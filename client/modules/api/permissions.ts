import type { AppKey } from '@contract/apps'

/** Every key of a chain needs the one before it, so whatever follows a changed key goes. */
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
