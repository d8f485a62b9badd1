import './calls'
import clients from './clients'
import providers from './providers'

export default [...clients, ...providers]
