import { shallowRef } from 'vue'
import { platform, type NetworkStatus } from './index'

/** Empty until the phone shell reports a status. In a browser it stays empty. */
const networkConnectionStatus = shallowRef<NetworkStatus>()

const setStatus = (status: NetworkStatus) => {
  networkConnectionStatus.value = status
}

export const useNetworkStatus = () => ({ networkConnectionStatus, setStatus })

export const startNetworkWatcher = () => platform.watchNetwork(setStatus)
