/*
 * Lists the RTP video sessions and stops the active one.
 */
import { get, post } from './requests'

export const listControlVideoRtpSessions = () => get('/api/control/video/rtp/sessions')
export const stopActiveControlVideoRtp = () => post('/api/control/video/rtp/stop-active')
