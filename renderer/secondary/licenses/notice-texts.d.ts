/** Written at the end of the build, when it is known what the bundle holds. */
declare module "virtual:notice-texts" {
  export const APPLICATION_NOTICES: string;
  export const DEPENDENCY_LICENSE_REPORT: string;
}
