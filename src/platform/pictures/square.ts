/** A phone's picker has cut it already. */
export const squareOf = async (address: string, _quality: number): Promise<string> => address;
