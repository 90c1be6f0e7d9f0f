// Browsers follow a link on Enter, but only one that has an address. The app's links hear nothing but clicks.
document.addEventListener(
  'keydown',
  ({ key, repeat, target }) => {
    if (key === 'Enter' && !repeat && (target as HTMLElement).matches('[role=link]:not(a)'))
      (target as HTMLElement).click();
  },
  { capture: true }, // as the press that begins on a key stops there
);
