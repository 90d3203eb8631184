// A server deployment replaces this file with its own values. Empty, it leaves the defaults of the build in force.
window.__VELMO_CONFIG__ = {};
