export const MenuModal = () => null;
