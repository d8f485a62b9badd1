import { PushNotifications } from '@capacitor/push-notifications'
import { settings } from '../build'
import { handOver } from './listeners'

/** Registers the phone for push messages. Its token is kept for the next login and not shown anywhere. */
export const registerPushNotifications = async () => {
  // Without a push project, registering would crash the app.
  if (!settings.pushProject) return
  await PushNotifications.addListener('registration', ({ value }) => {
    console.info('Push registration success')
    localStorage.setItem('FCM_DEVICE_TOKEN', value)
  })
  await PushNotifications.addListener('registrationError', error =>
    console.info(`Error on registration: ${JSON.stringify(error)}`),
  )
  await PushNotifications.addListener('pushNotificationReceived', message => {
    console.info(`Push received: ${JSON.stringify(message)}`)
    handOver(message)
  })
  await PushNotifications.addListener('pushNotificationActionPerformed', action =>
    console.info(`Push action performed: ${JSON.stringify(action)}`),
  )

  const { receive } = await PushNotifications.requestPermissions()
  if (receive !== 'granted') return console.info('FAILED TO REGISTER PUSH NOTIFICATIONS')
  console.info('REGISTERING PUSH NOTIFICATIONS')
  await PushNotifications.register()
}
