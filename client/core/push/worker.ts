import { initializeApp } from '@firebase/app'
import { getMessaging } from '@firebase/messaging/sw'

// The library itself shows what arrives while no page of the client is in front.
getMessaging(initializeApp(JSON.parse(new URL(self.location.href).searchParams.get('project')!)))
