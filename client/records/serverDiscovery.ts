/** What a server publishes about itself to clients that have not signed in. */
export interface ServerDiscovery {
  schema_version: number;
  api_version: number;
  instance_id: string;
  display_name: string;
  auth: { methods: string[]; sso_policy: "optional" | "required"; [further: string]: unknown };
  push: { mode: "none" | "direct" | "relay"; relay_id?: string; enrolled?: boolean };
}
