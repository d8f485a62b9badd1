// The page names the built script, whose address changes with every build. Only a script of this site is taken.
const { pathname } = new URL(new URL(self.location).searchParams.get('script'), self.location)
importScripts(pathname)
