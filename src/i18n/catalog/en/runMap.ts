export const runMap = {
  afterLock: 'Leaving timed stop',
  completed: 'Completed stop',
  drive: 'Planned drive',
  fit: 'Show the whole run',
  fixedAt: 'Fixed appointment at {time}',
  home: 'Home base',
  loading: 'Drawing your drive…',
  missingStops: 'Some stops have no map location. Showing available pins.',
  noHome: 'Save your home base to show the drive.',
  pinsOnly: 'Your stops',
  stop: 'Stop {number}',
  unavailable: 'Drive line unavailable. Your stops are still shown.',
};
