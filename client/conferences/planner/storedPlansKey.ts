/** Of the session storage. It stands alone because a sign-out must not have to load the planner. */
export const STORED_PLANS_KEY = "velmo.conference.plans.v1";
