// Browsers follow a link on Enter only if it has an address. The app's links have none, and react only to clicks.
document.addEventListener(
  'keydown',
  ({ key, repeat, target }) => {
    if (key === 'Enter' && !repeat && (target as HTMLElement).matches('[role=link]:not(a)'))
      (target as HTMLElement).click();
  },
  { capture: true }, // pressable elements stop the event from bubbling
);
