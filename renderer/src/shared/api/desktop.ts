/*
 * Requests for desktop updates and the `/api/fenn` terminal, whose changes share one helper that
 * hands `saveOrFind` the expected outcome, the write and the status read.
 */
import type { JsonObject } from './apiError'
import { get, post } from './requests'
import { saveOrFind } from './writeOrFind'

export const getDesktopUpdateStatus = () => get('/api/desktop/update/status')
export const checkDesktopUpdate = () => post('/api/desktop/update/check')
export const downloadDesktopUpdate = () => post('/api/desktop/update/download')

export const getFennPorts = () => get('/api/fenn/ports')
export const getFennStatus = () => get('/api/fenn/status')
/**
 * The outcome is written in the fields of the status, so it has `connected` although the request
 * body carries just the port.
 */
export const connectFennTerminal = (port: string) => changeTerminal('connect', { port }, { connected: true, port })
export const disconnectFennTerminal = () => changeTerminal('disconnect', {}, { connected: false })
export const setFennMode = (mode: 'model' | 'dataset' | 'jog') => changeTerminal('mode', { mode }, { mode })

const changeTerminal = (command: string, request: JsonObject, outcome: JsonObject) =>
  saveOrFind(outcome, () => post(`/api/fenn/${command}`, request), getFennStatus)
