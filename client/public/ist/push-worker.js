// The page passes the address of the built script, which changes with every build. Only scripts of this site are
// accepted.
const script = new URL(new URL(self.location).searchParams.get('script'), self.location)
if (script.origin === self.location.origin) importScripts(script.href)
