// Whoever joins with Google or Apple has chosen the business's country before, but the new account doesn't say it.

let chosen: string | undefined;

export const keepChosenCountry = (country: string | undefined) => void (chosen = country);
export const chosenCountry = () => chosen;
