export const phase2 = {
  cardSize: 'Card size',
  large: 'Large',
  medium: 'Medium',
  small: 'Small',
};
