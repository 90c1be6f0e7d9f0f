export const jobEnding = {
  channelName: 'Job ending soon',
  lastBody: 'Tap to head home.',
  lastTitle: 'Last job: about 15 minutes left',
  nextChannelName: 'Next stop',
  nextTitle: '{where} up next',
  stillBody: "If you've left, tap to check the job's finish time.",
  stillTitle: 'Still on site?',
};
