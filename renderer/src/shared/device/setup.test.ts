import { expect, test } from 'vitest'
import { setupRobotHardwareId, setupRobotModel, setupRobotType } from './setup'

test.each([
  { setup: null, type: '', model: '—', arm: '' },
  { setup: { robot_type: '', robot_id: 'so101_follower' }, type: '', model: '—', arm: 'so101_follower' },
  { setup: { robot_id: 'so101_follower' }, type: 'so101_follower', model: 'so101_follower', arm: '' },
  { setup: { robot_type: 'so101_follower', robot_model: '' }, type: 'so101_follower', model: '—', arm: '' },
  {
    setup: {
      robotType: 'so101_follower',
      robotModel: ' SO101 ',
      robot_hardware_id: 'arm-7',
      robot_id: 'so101_follower',
    },
    type: 'so101_follower',
    model: 'SO101',
    arm: 'arm-7',
  },
  {
    setup: { robot_type: 'so101_follower', hardwareRobotId: 'so101_follower', robot_id: 'arm-7' },
    type: 'so101_follower',
    model: 'so101_follower',
    arm: '',
  },
])('$setup is a $type, model $model, arm "$arm"', ({ setup, type, model, arm }) => {
  expect([setupRobotType(setup), setupRobotModel(setup), setupRobotHardwareId(setup)]).toEqual([type, model, arm])
})
