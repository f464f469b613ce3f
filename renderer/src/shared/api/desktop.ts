import { get, post } from './requests'

export const getDesktopUpdateStatus = () => get('/api/desktop/update/status')
export const checkDesktopUpdate = () => post('/api/desktop/update/check')
export const downloadDesktopUpdate = () => post('/api/desktop/update/download')

export const getFennPorts = () => get('/api/fenn/ports')
export const getFennStatus = () => get('/api/fenn/status')
export const connectFennTerminal = (port: string) => post('/api/fenn/connect', { port })
export const disconnectFennTerminal = () => post('/api/fenn/disconnect')
export const setFennMode = (mode: 'model' | 'dataset' | 'jog') => post('/api/fenn/mode', { mode })
