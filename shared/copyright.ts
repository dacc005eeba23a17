export const APPLICATION_COPYRIGHT = "© Brisnath. All rights reserved.";
