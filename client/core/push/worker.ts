import { initializeApp } from '@firebase/app'
import { getMessaging } from '@firebase/messaging/sw'

// The library itself shows messages that arrive while no page of the client is visible.
getMessaging(initializeApp(JSON.parse(new URL(self.location.href).searchParams.get('project')!)))
