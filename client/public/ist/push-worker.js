// The page names the built script, whose address changes with every build. Only a script of this site is taken.
const script = new URL(new URL(self.location).searchParams.get('script'), self.location)
if (script.origin === self.location.origin) importScripts(script.href)
