/** `npm run routes` sets this before the apps load. It then answers where an endpoint or a listener is being made. */
export const origin: { find?: () => string } = {}
