/**
 * Binary units in bytes: 1,073,741,824 and 1,048,576.
 */
export const GIB = 1024 ** 3;
export const MIB = 1024 ** 2;
