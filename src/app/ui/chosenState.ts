/** For a button that is one of several choices: phones read the first out, browsers the second. */
export const chosenState = (isChosen: boolean) => ({ 'aria-selected': isChosen, 'aria-pressed': isChosen });
